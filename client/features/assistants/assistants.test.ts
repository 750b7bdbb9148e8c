/*
 * Tests how the service address selects the server URL and client id, and how the setup page
 * remembers the chosen assistant. The configuration is reset before each test.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test } from 'vitest'
import { setConfig } from '../../core/config.ts'
import { testI18n } from '../../test/i18n.ts'
import AssistantsSetup from './AssistantsSetup.vue'
import { serverAccess } from './server-access.ts'

/**
 * The slash at the end shows that "/mcp" is joined without doubling it.
 */
const PUBLIC = { serviceUrl: 'https://api.test/', clientId: 'public' }
const configure = (serviceUrl: string) =>
  setConfig({
    issuer: 'https://id.test',
    clientId: 'client',
    audience: 'api',
    siteUrl: 'https://site.test',
    serviceUrl,
    assistants: [PUBLIC, { serviceUrl: 'https://staging.test', clientId: 'staging' }],
  })
beforeEach(() => configure(PUBLIC.serviceUrl))

test.each([
  ['https://staging.test//', 'https://staging.test/mcp', 'staging'],
  ['https://other.test', 'https://other.test/mcp', 'public'],
  ['', 'https://api.test/mcp', 'public'],
])('an assistant gets the address and the client id of the service at "%s"', (serviceUrl, serverUrl, clientId) => {
  // An unknown address keeps its own URL but gets the client id of the first entry. An empty one
  // takes both from that entry.
  configure(serviceUrl)
  expect(serverAccess()).toEqual({ serverUrl, clientId })
})

test("the chosen assistant is remembered, unless it isn't offered any more", async () => {
  // No assistant has this key, so the page must fall back to the first.
  localStorage.setItem('kestova.mcp.setupClient', 'gone')
  const setup = mount(AssistantsSetup, { global: { plugins: [testI18n()] } })
  const pressed = () => setup.get('[aria-pressed=true]').text()
  expect(pressed()).toContain('Claude')
  // Index 2 is Codex, the third assistant in the list.
  await setup.findAll('[aria-pressed]')[2]?.trigger('click')
  expect([pressed(), localStorage.getItem('kestova.mcp.setupClient')]).toEqual([
    expect.stringContaining('Codex'),
    'codex',
  ])
  expect(setup.text()).toContain('client_id = "public"')
})
