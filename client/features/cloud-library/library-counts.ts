/*
 * Loads the counts of a player's cloud library and derives the game and experience filters from
 * them. load asks four questions at once for the chosen kind and stores the answers in shallow
 * refs, from which the computed lists follow. Nothing here calls load by itself, so the caller
 * must do so at the start and after a change of kind.
 */
import { computed, shallowRef, type Ref } from 'vue'
import { ALL, type ExperienceChip, type GameGroup } from '../../domain/library/list/filters.ts'
import { normalizeGameName } from '../../domain/games/game-names.ts'
import {
  useCloudClipApi,
  type CloudAllowance,
  type CloudClipTab,
  type ExperienceCount,
  type GameCount,
  type KindCounts,
} from '../../domain/cloud/index.ts'

/** How the service tells the tabs apart. */
export const KINDS = {
  screenshots: { render: false, media: 'IMAGE' },
  clips: { render: false, media: 'VIDEO' },
  renders: { render: true, media: undefined },
} as const satisfies Record<CloudClipTab, object>

/** Two spellings of a name are one game. */
function groupGames(counts: readonly GameCount[]): GameGroup[] {
  const groups = new Map<string, GameGroup>()
  for (const { name, count } of counts) {
    const key = normalizeGameName(name)
    const known = groups.get(key)
    // The first spelling stays as the label and the counts add up: two names with the same key and
    // counts of 3 and 2 become one group of 5. Setting a known key again keeps its place in the
    // order.
    groups.set(key, { key, label: known?.label ?? name, count: count + (known?.count ?? 0) })
  }
  return [...groups.values()]
}

interface Chosen {
  kind: Readonly<Ref<CloudClipTab>>
  game: Readonly<Ref<string>>
}

/** How much of what the player's cloud holds, as the service counts it. */
export function useLibraryCounts({ kind, game }: Chosen) {
  const api = useCloudClipApi()
  const allowance = shallowRef<CloudAllowance>()
  const kinds = shallowRef<KindCounts>()
  const gameCounts = shallowRef<readonly GameCount[]>([])
  const experienceCounts = shallowRef<readonly ExperienceCount[]>([])
  // Number of the latest load, by which an older one notices that it has been overtaken.
  let question = 0

  async function load() {
    const asked = ++question
    const { render, media } = KINDS[kind.value]
    const answers = await Promise.all([
      api.allowance(),
      api.libraryKinds(),
      api.libraryGames(render, media),
      api.libraryUgc(render, media),
    ])
    // Answers can arrive out of order. Without this, a slow answer for the previous kind would
    // replace the counts of the present one.
    if (asked !== question) return
    const [space, ofKinds, ofGames, ofExperiences] = answers
    // A missing allowance clears the old value, whereas the counts below keep their last value
    // when an answer is missing.
    allowance.value = space ?? undefined
    kinds.value = ofKinds ?? kinds.value
    gameCounts.value = ofGames ?? gameCounts.value
    experienceCounts.value = ofExperiences ?? experienceCounts.value
  }

  const counted = computed(() => groupGames(gameCounts.value))
  /** The chosen game stays in the list when its last clip has gone. */
  let lastChosen: GameGroup | undefined
  const games = computed(() => {
    const chosen = counted.value.find(({ key }) => key === game.value)
    if (chosen) lastChosen = chosen
    // The remembered game is added only if it is still the chosen one. A chosen key that was never
    // among the counts has no label to show and is not added.
    if (chosen || game.value === ALL || lastChosen?.key !== game.value) return counted.value
    return [...counted.value, { ...lastChosen, count: 0 }]
  })

  // With a single game in the library, "all" means that game, so its experiences can be offered
  // without choosing it.
  const onlyGame = computed(() =>
    game.value === ALL && counted.value.length === 1 ? counted.value[0]?.key : game.value,
  )
  const experiences = computed<ExperienceChip[]>(() =>
    experienceCounts.value.flatMap(({ gameName, ugc: { ugcExperienceId: key, name, iconUrl }, count }) =>
      key && name && normalizeGameName(gameName) === onlyGame.value ? [{ key, name, count, iconUrl }] : [],
    ),
  )

  return {
    load,
    allowance,
    kinds,
    games,
    experiences,
    // Undefined for a key that is not in the list.
    gameName: (key: string) => games.value.find((each) => each.key === key)?.label,
  }
}
