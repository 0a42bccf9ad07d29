// The logical targets (Community folders) that an add-on can be signed for.

export const older = ['msfs-2020-community']
export const newer = ['msfs-2024-community']
export const both = [...older, ...newer]
// Like `both`, but MSFS 2024 gets it in Community2024.
export const bothWithCommunity2024 = [...older, 'msfs-2024-community2024']
