/*
 * Declares the "/mcp" page, open to anyone and loaded on the first visit. Its description is a
 * fixed English text, while its title is a text key.
 */
import type { AppRoute } from '../../core/navigation/route-meta.ts'

export const assistantRoutes: readonly AppRoute[] = [
  {
    path: '/mcp',
    name: 'mcp',
    component: () => import('./McpAssistantsPage.vue'),
    meta: {
      access: 'anyone',
      texts: ['pages.dashboard'],
      title: 'labels.pageTitle.assistants',
      description:
        'Connect your coding or chat assistant to Kestova — it reads your own clips and moments and queues overlay renders that you approve, free on every account.',
    },
  },
]
