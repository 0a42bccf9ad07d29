// For which simulators' Community folders an add-on is made.

export const older = ['msfs-2020-community']
export const newer = ['msfs-2024-community']
export const both = [...older, ...newer]
