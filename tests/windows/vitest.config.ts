import { defineConfig } from 'vitest/config'

export default defineConfig({
  root: '.',
  test: {
    name: 'windows',
    include: ['tests/windows/*.test.ts'],
    exclude: ['tests/windows/install.test.ts'],
    passWithNoTests: true,
    globalSetup: ['tests/windows/session.ts'],
    setupFiles: ['scripts/patient-tests.ts'],
    silent: 'passed-only',
    testTimeout: 240_000,
    hookTimeout: 180_000,
    fileParallelism: false, // one desktop, where only one window can be in front
  },
})
