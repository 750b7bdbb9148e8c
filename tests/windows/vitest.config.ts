import { defineConfig } from 'vitest/config'

export default defineConfig({
  root: '.',
  test: {
    include: ['tests/windows/*.test.ts'],
    globalSetup: ['tests/windows/session.ts'],
    setupFiles: ['scripts/patient-tests.ts'],
    silent: 'passed-only',
    testTimeout: 120_000,
    hookTimeout: 60_000,
    fileParallelism: false, // one desktop, and one window in front of it
  },
})
