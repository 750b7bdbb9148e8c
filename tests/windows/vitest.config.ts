import { defineConfig } from 'vitest/config'

export default defineConfig({
  root: '.',
  test: {
    include: ['tests/windows/*.test.ts'],
    exclude: ['tests/windows/install.test.ts'],
    passWithNoTests: true,
    globalSetup: ['tests/windows/session.ts'],
    setupFiles: ['scripts/patient-tests.ts'],
    silent: 'passed-only',
    testTimeout: 240_000,
    retry: 2, // a fault fails every time; a busy machine does not
    hookTimeout: 180_000,
    fileParallelism: false, // one desktop, and one window in front of it
  },
})
