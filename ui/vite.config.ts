import react from '@vitejs/plugin-react'
import { defineConfig } from 'vitest/config'

export default defineConfig({
  plugins: [react()],
  build: {
    assetsInlineLimit: 0, // the page's policy refuses data: scripts and sheets
    license: { fileName: 'THIRD-PARTY-NOTICES.md' },
    modulePreload: false,
    chunkSizeWarningLimit: 1500, // kB; it comes from memory, not over a network
    target: 'safari18',
  },
  server: { fs: { allow: ['..'] } },
  test: { restoreMocks: true, unstubGlobals: true, testTimeout: 30_000, setupFiles: 'lib/testing/setup.ts' },
})
