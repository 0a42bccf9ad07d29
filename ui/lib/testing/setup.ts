// Runs before each test file.
import { vi } from 'vitest'

// Testing Library gives up a wait after one second, which a loaded machine exceeds.
if (globalThis.document) (await import('@testing-library/react')).configure({ asyncUtilTimeout: 10_000 })

// Expected texts are written with ordinary spaces.
vi.mock('../../i18n/typography', () => ({ withFixedSpaces: (text: string) => text }))
