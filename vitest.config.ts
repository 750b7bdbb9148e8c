import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { findTestBrowser } from './tests/browser.ts'
import vite from './vite.config.ts'

/** These run real media tools, browsers and recorders, each of which keeps several cores busy. */
const machineTests = 'desktop/{captions,library,media,platform,runtime,streams,style-packs}/**/*.test.ts'
/** Each runs a whole local service, which makes films and pictures. */
const serviceTests = 'standins/service/**/*.test.ts'
const browserTests = 'client/**/*.browser.test.ts'
/** Many shells say "production", for which packages leave out what tests need. */
process.env['NODE_ENV'] = 'test'
/** Also for the programs that tests start. */
const executablePath = (process.env['KESTOVA_BROWSER'] = findTestBrowser())

export default defineConfig({
  ...vite,
  root: '.',
  // Windows lies there for its own tests, with a Z: drive that is the whole of this machine.
  server: { ...vite.server, watch: { ignored: ['**/.cache/**'] } },
  test: {
    silent: 'passed-only',
    // Only for tests that would never end.
    testTimeout: 300_000,
    hookTimeout: 300_000,
    // What must come true gets more than one second: on a busy machine a correct program is slow.
    expect: { poll: { timeout: 30_000 } },
    setupFiles: ['scripts/patient-tests.ts'],
    projects: [
      {
        extends: true,
        test: {
          name: 'host',
          include: ['{shared,desktop,standins,scripts}/**/*.test.ts'],
          exclude: [machineTests, serviceTests],
          environment: 'node',
        },
      },
      {
        extends: true,
        test: {
          name: 'service',
          include: [serviceTests],
          environment: 'node',
        },
      },
      {
        extends: true,
        test: {
          name: 'machine',
          include: [machineTests],
          environment: 'node',
          maxWorkers: 3,
          sequence: { groupOrder: 2 },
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
          setupFiles: ['client/test/sent-events.ts', 'client/test/setup.ts'],
        },
      },
      {
        extends: true,
        // Found only while tests run, these would make the page start anew in their midst.
        optimizeDeps: {
          include: ['axe-core', 'chart.js', 'cropperjs', 'gifenc', 'gifuct-js', 'skinview3d', 'sortablejs'],
        },
        test: {
          name: 'browser',
          include: [browserTests],
          setupFiles: ['client/test/sent-events.ts'],
          sequence: { groupOrder: 1 },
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
          include: ['tests/*.test.ts'],
          globalSetup: ['scripts/build-for-flows.mjs'],
          environment: 'node',
          maxWorkers: 2, // each flow runs a whole program with a browser of its own
          sequence: { groupOrder: 3 },
        },
      },
    ],
  },
})
