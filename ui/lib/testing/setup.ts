// Runs before each test file. Testing Library gives up a wait after one second, which a loaded machine exceeds.
if (globalThis.document) (await import('@testing-library/react')).configure({ asyncUtilTimeout: 10_000 })

export {}
