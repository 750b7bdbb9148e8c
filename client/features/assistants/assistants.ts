/*
 * Builds the setup guide for connecting an assistant to the service. The address and client id
 * from serverAccess are first turned into commands, configuration texts and a discovery request,
 * which are then placed as snippets into the steps of each assistant. Titles and explanations
 * aren't here: steps carry only keys. CALLBACK_PORT goes into the Claude Code command, the Codex
 * file and the manual redirect address, so these agree as long as they use the constant.
 */
import { CALLBACK_PORT, type ServerAccess } from './server-access.ts'

const READ_TOOLS = [
  'search_moments',
  'get_session_story',
  'get_clip',
  'plan_montage',
  'export_handoff',
  'get_account_status',
  'list_clips',
  'list_sessions',
  'get_render',
] as const
const RENDER_TOOLS = ['prepare_render', 'start_render'] as const
/**
 * Currently 9 + 2 = 11. It follows the two lists, so a new tool must be added to one of them to be
 * counted.
 */
export const TOOL_COUNT = READ_TOOLS.length + RENDER_TOOLS.length

/** The permissions that an assistant can ask for, with the keys of the texts that explain them. */
export const SCOPES = [
  { name: 'read:clips', key: 'clips' },
  { name: 'read:moments', key: 'moments' },
  { name: 'read:usage', key: 'usage' },
  { name: 'write:renders', key: 'renders', isOptional: true },
] as const

export const INSPECTOR = 'npx @modelcontextprotocol/inspector'

/**
 * Something to copy. The label is either a text key or a file path, and code that shows it must
 * tell the two apart.
 */
export interface Snippet {
  readonly code: string
  /** The key of a text, or the path of the file into which the code belongs. */
  readonly label: { readonly key: string } | { readonly path: string }
}

/** A step with title and body. It can also have a result and a tip. */
interface Step {
  readonly key: string
  readonly snippets?: readonly Snippet[]
  readonly hasResult?: boolean
  readonly hasTip?: boolean
}

export interface Assistant {
  /**
   * Also what the browser remembers as the chosen assistant, as "codex" for example. After a
   * renaming, the stored choice no longer matches and the first assistant is shown.
   */
  readonly key: string
  /** The assistant's name. The manual way has none, because its name is translated. */
  readonly name?: string
  /**
   * "file" marks the assistants that have a step with a configuration file, and "raw" the manual
   * way.
   */
  readonly kind: 'gui' | 'terminal' | 'file' | 'raw'
  readonly minutes: number
  readonly steps: readonly Step[]
}

/**
 * Indented by two spaces, because people paste the result into files that they also read.
 */
const json = (value: object) => JSON.stringify(value, null, 2)

const terminal = (code: string): Snippet => ({ code, label: { key: 'terminal' } })

/** The steps for connecting each assistant, with everything that must be copied. */
export function assistantsFor({ serverUrl, clientId }: ServerAccess): readonly Assistant[] {
  const server: Snippet = { code: serverUrl, label: { key: 'serverUrl' } }
  const client: Snippet = { code: clientId, label: { key: 'clientId' } }
  // The scope is put directly behind "add", so it must bring its own leading space. An empty
  // string gives the plain command, and " --scope user" gives "claude mcp add --scope user
  // --transport http …".
  const addCommand = (scope: string) =>
    `claude mcp add${scope} --transport http --client-id ${clientId} --callback-port ${CALLBACK_PORT} kestova ${serverUrl}`
  // The order matters: in TOML, a key belongs to the last table header above it. The url must stay
  // above the oauth header, and the client id and port below it.
  const toml = [
    '[mcp_servers.kestova]',
    `url = "${serverUrl}"`,
    '',
    '[mcp_servers.kestova.oauth]',
    `client_id = "${clientId}"`,
    `callback_port = ${CALLBACK_PORT}`,
  ].join('\n')
  // This text has no client id, which is why the VS Code steps offer it separately after the
  // start. Its top-level key is "servers", while the Cursor text below uses "mcpServers" and
  // contains the id.
  const workspace = json({ servers: { kestova: { type: 'http', url: serverUrl } } })
  const user = json({ mcpServers: { kestova: { url: serverUrl, auth: { CLIENT_ID: clientId } } } })
  const metadata = `GET ${new URL(serverUrl).origin}/.well-known/oauth-protected-resource/mcp`
  // Tests whether the property exists, not its value: a scope with isOptional set to false would
  // be left out too. The result is read:clips, read:moments and read:usage.
  const readScopes = SCOPES.filter((scope) => !('isOptional' in scope)).map(({ name }) => name)

  return [
    {
      key: 'claude',
      name: 'Claude',
      kind: 'gui',
      minutes: 1,
      steps: [
        { key: 'open' },
        { key: 'paste', snippets: [server, client], hasTip: true },
        { key: 'signIn' },
        { key: 'approve' },
        { key: 'newChat', hasResult: true },
      ],
    },
    {
      key: 'claudeCode',
      name: 'Claude Code',
      kind: 'terminal',
      minutes: 1,
      steps: [
        { key: 'add', snippets: [terminal(addCommand(''))] },
        { key: 'scope', snippets: [terminal(addCommand(' --scope user'))], hasTip: true },
        { key: 'auth' },
        { key: 'check', snippets: [terminal('claude mcp list')], hasResult: true, hasTip: true },
        { key: 'ask' },
      ],
    },
    {
      key: 'codex',
      name: 'Codex',
      kind: 'file',
      minutes: 2,
      steps: [
        { key: 'open' },
        { key: 'add', snippets: [{ code: toml, label: { path: '~/.codex/config.toml' } }], hasTip: true },
        { key: 'signIn', snippets: [terminal('codex mcp login kestova')] },
        { key: 'restart' },
        { key: 'check', hasResult: true, hasTip: true },
      ],
    },
    {
      key: 'vscode',
      name: 'VS Code',
      kind: 'file',
      minutes: 2,
      steps: [
        { key: 'create' },
        { key: 'add', snippets: [{ code: workspace, label: { path: '.vscode/mcp.json' } }], hasTip: true },
        { key: 'start', hasResult: true },
        { key: 'clientId', snippets: [client] },
        { key: 'check', hasTip: true },
      ],
    },
    {
      key: 'cursor',
      name: 'Cursor',
      kind: 'file',
      minutes: 2,
      steps: [
        { key: 'open' },
        { key: 'add', snippets: [{ code: user, label: { path: '~/.cursor/mcp.json' } }], hasTip: true },
        { key: 'enable', hasResult: true, hasTip: true },
        { key: 'signIn' },
        { key: 'check', hasResult: true },
      ],
    },
    {
      key: 'manual',
      kind: 'raw',
      minutes: 5,
      steps: [
        { key: 'endpoint', snippets: [server] },
        { key: 'discover', snippets: [{ code: metadata, label: { key: 'discovery' } }] },
        {
          key: 'register',
          snippets: [client, { code: `http://localhost:${CALLBACK_PORT}/callback`, label: { key: 'redirect' } }],
        },
        { key: 'oauth', snippets: [{ code: readScopes.join(' '), label: { key: 'scopes' } }] },
        {
          key: 'call',
          snippets: [{ code: 'tools/list → tools/call', label: { key: 'protocol' } }],
          hasResult: true,
          hasTip: true,
        },
      ],
    },
  ]
}
