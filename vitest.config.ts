import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import vite from './vite.config.ts'

const browserTests = 'client/**/*.browser.test.ts'
const executablePath = process.env['CHROMIUM'] ?? '/usr/bin/chromium'

export default defineConfig({
  ...vite,
  root: '.',
  test: {
    projects: [
      {
        extends: true,
        test: {
          name: 'host',
          include: ['{shared,desktop,standins,scripts}/**/*.test.ts'],
          environment: 'node',
        },
      },
      {
        extends: true,
        test: {
          name: 'client',
          include: ['client/**/*.test.ts'],
          exclude: [browserTests],
          environment: 'happy-dom',
          isolate: false, // 5 to 7 times faster; the setup file cleans up between tests
          setupFiles: 'client/test/setup.ts',
        },
      },
      {
        extends: true,
        // Found only while tests run, these would make the page start anew in their midst.
        optimizeDeps: { include: ['cropperjs', 'gifenc', 'gifuct-js'] },
        test: {
          name: 'browser',
          include: [browserTests],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath } }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      {
        extends: true,
        test: {
          name: 'flows',
          include: ['tests/**/*.test.ts'],
          environment: 'node',
          testTimeout: 60_000,
          hookTimeout: 60_000,
          maxWorkers: 3, // each flow runs a whole program with a browser of its own
          sequence: { groupOrder: 1 }, // after the small tests, which would slow it down
        },
      },
    ],
  },
})
