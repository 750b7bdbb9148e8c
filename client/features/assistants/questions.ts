/**
 * Holds the questions about assistants as groups of keys, without the texts themselves. A question
 * can also name tools, ask for the list of scopes or have points. The tool names are plain
 * strings, so the compiler doesn't notice when one no longer matches the lists in assistants.ts.
 * At present the "tools" group covers all 11 of them, each in one question.
 */
interface Question {
  readonly key: string
  /** The names of the tools that the answer is about. */
  readonly tools?: readonly string[]
  readonly listsScopes?: boolean
  readonly points?: readonly string[]
}

/** Questions that people ask before they connect an assistant. */
export const QUESTION_GROUPS: readonly { readonly key: string; readonly items: readonly Question[] }[] = [
  {
    key: 'basics',
    items: ['whatIsMcp', 'developer', 'whichAssistants', 'desktopApp', 'games'].map((key) => ({ key })),
  },
  {
    key: 'tools',
    items: [
      { key: 'findClips', tools: ['search_moments', 'get_clip', 'list_clips'] },
      { key: 'sessions', tools: ['list_sessions', 'get_session_story'] },
      { key: 'plan', tools: ['plan_montage', 'export_handoff'] },
      { key: 'render', tools: ['prepare_render', 'start_render', 'get_render'] },
      { key: 'account', tools: ['get_account_status'] },
      { key: 'missed', points: ['keywords', 'games', 'captions', 'imported', 'markers'] },
    ],
  },
  {
    key: 'footage',
    items: [
      { key: 'watch' },
      { key: 'others' },
      { key: 'post' },
      { key: 'signIn', listsScopes: true },
      { key: 'provider' },
      { key: 'disconnect' },
    ],
  },
  { key: 'cost', items: ['asking', 'minutes', 'approve'].map((key) => ({ key })) },
]
