/*
 * Runs the installation test by itself, with a time limit of twenty minutes and
 * KESTOVA_TEST_WINDOWS set before the session starts.
 */
import { defineConfig } from 'vitest/config'

process.env['KESTOVA_TEST_WINDOWS'] = 'new-wine'

export default defineConfig({
  root: '.',
  test: {
    include: ['tests/windows/install.test.ts'],
    passWithNoTests: true,
    globalSetup: ['tests/windows/session.ts'],
    silent: 'passed-only',
    testTimeout: 1_200_000,
  },
})
