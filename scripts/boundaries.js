// Lint rule: which folder may import which. Runs inside oxlint, also on the scripts of .vue files.
import { dirname, relative, resolve } from 'node:path'

const root = resolve(import.meta.dirname, '..')

const beforeWidgets = ['shared/', 'client/assets/', 'client/i18n/', 'client/core/']

/** What each folder may import besides itself; with `!`, what it may not. The longest matching prefix counts. */
const rooms = {
  'shared/': ['package.json'],
  'desktop/files/': ['shared/'],
  'desktop/processes/': ['shared/'],
  'desktop/service/': ['shared/', 'desktop/files/'],
  'desktop/runtime/': ['shared/', 'desktop/files/', 'desktop/processes/', 'desktop/texts/'],
  'desktop/media/': ['shared/', 'desktop/files/', 'desktop/processes/'],
  'desktop/platform/': ['shared/', 'desktop/files/', 'desktop/processes/', 'desktop/media/', 'desktop/runtime/'],
  'desktop/texts/': ['client/i18n/'],
  'desktop/pages/': ['shared/', 'client/i18n/'],
  'desktop/pages/captions/': ['shared/', 'client/domain/captions/'], // the clip gets what the studio shows
  'desktop/main.ts': ['shared/', 'desktop/'],
  'desktop/program/': ['shared/', 'desktop/'],
  'desktop/': [
    'shared/',
    'desktop/files/',
    'desktop/processes/',
    'desktop/service/',
    'desktop/media/',
    'desktop/runtime/',
    'desktop/platform/',
    'desktop/texts/',
  ],
  'client/i18n/': ['shared/', 'client/core/'],
  'client/core/': ['shared/', 'client/assets/', 'client/i18n/'],
  'client/widgets/': [...beforeWidgets, '!client/core/service/', '!client/core/session/'],
  'client/domain/': [...beforeWidgets, 'client/widgets/'],
  'client/shell/': [...beforeWidgets, 'client/widgets/', 'client/domain/', 'client/public/'],
  'client/features/': [...beforeWidgets, 'client/widgets/', 'client/domain/', 'client/shell/'],
  'client/': ['shared/', 'client/'],
  // Virus scanners lock the service's files, too, so it writes them with the program's tools for that. Its pages are in the
  // same build as the program's.
  'standins/': ['shared/', 'desktop/files/', 'desktop/processes/build-folder.ts'],
  'standins/service/texts/': ['client/i18n/'],
  // Measures uploaded videos, and starts programs for slow work, with the program's own functions.
  'standins/service/media/': [
    'shared/',
    'standins/service/',
    'desktop/files/',
    'desktop/media/tool/',
    'desktop/processes/',
  ],
  // Templates are drawn in a browser and with the program's fonts, as on the player's computer.
  'standins/service/renders/': [
    'shared/',
    'standins/service/',
    'desktop/files/',
    'desktop/runtime/browser/',
    'desktop/media/captions/',
    'desktop/media/composition/',
  ],
  'tests/': [''],
  'scripts/': [''],
}

/** The topics of `client/domain/`. Each may use those before it. */
const topics = [
  'pictures',
  'people',
  'markdown',
  'sign-in',
  'achievements',
  'merch',
  'integrations',
  'creators',
  'careers',
  'streaming',
  'follows',
  'blocks',
  'connections',
  'notifications',
  'games',
  'search',
  'rich-text',
  'share',
  'account',
  'reports',
  'blog',
  'activities',
  'captions',
  'captures',
  'cloud',
  'style-packs',
  'comments',
  'playlists',
  'reviews',
  'posts',
  'profiles',
  'pathlume',
  'game-dialog',
  'library',
]
const topicOf = (path) => /^client\/domain\/([^/]+)\//.exec(path)?.[1]

function topicProblem(from, to) {
  const [own, other] = [topicOf(from), topicOf(to)]
  if (!own || !other) return undefined
  const missing = [own, other].find((topic) => !topics.includes(topic))
  if (missing) return `give client/domain/${missing}/ its place among the topics in scripts/boundaries.js`
  return topics.indexOf(other) > topics.indexOf(own) ? `${own} comes before ${other} and may not use it` : undefined
}

/** Only these two may import from all features, because they name every screen. */
const readsFeatures = new Set(['client/routes.ts', 'client/App.vue'])

const prefixes = Object.keys(rooms).toSorted((a, b) => b.length - a.length)
const roomOf = (path) => {
  const prefix = prefixes.find((each) => path.startsWith(each))
  // Each service of the host counts by itself: desktop/library/ may not import from desktop/capture/.
  return prefix === 'desktop/' ? path.split('/').slice(0, 2).join('/') + '/' : prefix
}
const featureOf = (path) => /^client\/features\/([^/]+)\/(.*)$/.exec(path)

function problem(from, to) {
  if (to.startsWith('node_modules/')) return undefined // a package's file that has no short name
  const target = featureOf(to)
  const own = featureOf(from)
  if (target) {
    if (target[1] === own?.[1]) return undefined
    if (!own && !readsFeatures.has(from)) return `only features, the route table and the root view may import features`
    // Features load their pages lazily, through routes.ts. Exported by index.ts, a page would be loaded at the start.
    if (target[2] === 'index.ts' || (from === 'client/routes.ts' && target[2] === 'routes.ts')) return undefined
    return `import features/${target[1]}/index.ts, not its insides`
  }
  const room = roomOf(from)
  if (to.startsWith('client/core/') && to.endsWith('.vue')) return 'client/core/ holds no components'
  if (!room || to.startsWith(room)) return topicProblem(from, to)
  const allowed = rooms[room] ?? rooms['desktop/']
  const isForbidden = allowed.some((each) => each.startsWith('!') && to.startsWith(each.slice(1)))
  if (!isForbidden && allowed.some((each) => to.startsWith(each))) return undefined
  return `${room} may not import ${to}`
}

const rule = {
  create(context) {
    const file = context.filename
    const check = (node) => {
      const source = node.source?.value
      if (typeof source !== 'string' || !source.startsWith('.')) return
      const from = relative(root, file).replaceAll('\\', '/')
      if (/\.test\.ts$|\/test-[^/]+\.ts$/.test(from)) return // tests and their helpers may wire what production code may not
      const message = problem(from, relative(root, resolve(dirname(file), source)).replaceAll('\\', '/'))
      if (message) context.report({ node: node.source, message })
    }
    return {
      ImportDeclaration: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
      ImportExpression: check,
    }
  },
}

export default { meta: { name: 'kestova' }, rules: { boundaries: rule } }
