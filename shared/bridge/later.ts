import { event, request } from './define.ts'

/**
 * Families whose services are still to come. Their channels are settled; each moves to a file of its own, with the
 * types of its records, when its service is built.
 */
type Answer = (given?: unknown) => unknown
type AnswerToTwo = (first: unknown, second: unknown) => unknown
/** The services of these families answer this way while nobody is signed in or while they are absent. */
export interface Refusal {
  ok: false
  reason: string
}

export const overlays = {
  collect: request<Answer>('overlays:collect'),
  staged: request<Answer>('overlays:staged'),
  composite: request<Answer>('overlays:composite'),
  applyStylePack: request<Answer>('overlays:apply'),
  planStylePack: request<Answer>('overlays:plan'),
  applyStatus: request<Answer>('overlays:status'),
  settleApply: request<Answer>('overlays:settle'),
  discard: request<Answer>('overlays:discard'),
  announce: request<Answer>('overlays:announce'),
  onAnnounceClicked: event<unknown>('overlays:announce-clicked'),
  assistantQuote: request<Answer>('overlays:assistant-quote'),
  assistantAdopt: request<Answer>('overlays:assistant-adopt'),
  assistantCatchUp: request<Answer>('overlays:assistant-catch-up'),
}

export const stylePacks = {
  list: request<Answer>('stylepacks:list'),
  get: request<Answer>('stylepacks:get'),
  save: request<Answer>('stylepacks:save'),
  remove: request<Answer>('stylepacks:delete'),
  syncCommunity: request<Answer>('stylepacks:sync-community'),
  duplicate: request<Answer>('stylepacks:duplicate'),
  import: request<Answer>('stylepacks:import'),
  export: request<Answer>('stylepacks:export'),
  createFromTemplate: request<AnswerToTwo>('stylepacks:create', 2),
  createPackFromSource: request<Answer>('stylepacks:create-from-source'),
  renamePack: request<AnswerToTwo>('stylepacks:rename', 2),
  importPackFile: request<Answer>('stylepacks:import-file'),
  exportPackFile: request<Answer>('stylepacks:export-file'),
}
