import { computed, type Ref } from 'vue'
import { useRead } from '../../../core/service/use-read.ts'
import {
  useCloudClipApi,
  type CloudAllowance,
  type CloudClipTab,
  type ExperienceCount,
  type GameCount,
  type KindCounts,
} from '../../../domain/cloud/index.ts'
import { normalizeGameName } from '../../../domain/games/game-names.ts'
import { ALL, type ExperienceChip, type GameGroup } from '../../../domain/library/list/filters.ts'

/** How the service names the tabs. */
export const KINDS = {
  screenshots: { render: false, media: 'IMAGE' },
  clips: { render: false, media: 'VIDEO' },
  renders: { render: true, media: undefined },
} as const satisfies Record<CloudClipTab, object>

/** Different spellings of a name count as one game. */
function groupGames(counts: readonly GameCount[]): GameGroup[] {
  const groups = new Map<string, GameGroup>()
  for (const { name, count } of counts) {
    const key = normalizeGameName(name)
    const known = groups.get(key)
    groups.set(key, { key, label: known?.label ?? name, count: count + (known?.count ?? 0) })
  }
  return [...groups.values()]
}

interface Counts {
  readonly allowance: CloudAllowance | undefined
  readonly kinds: KindCounts | undefined
  readonly games: readonly GameCount[]
  readonly experiences: readonly ExperienceCount[]
}

interface Chosen {
  kind: Readonly<Ref<CloudClipTab>>
  game: Readonly<Ref<string>>
}

/** How many clips of each kind and game the player's cloud library has, and how much room is left. */
export function useLibraryCounts({ kind, game }: Chosen) {
  const api = useCloudClipApi()

  /** If loading fails, the last counts stay. */
  async function readCounts(): Promise<{ status: 'ok'; data: Counts }> {
    const [allowance, kinds, games, experiences] = await Promise.all([
      api.allowance(),
      api.libraryKinds(),
      api.libraryGames(KINDS[kind.value]),
      api.libraryUgc(KINDS[kind.value]),
    ])
    const before = counted.data
    return {
      status: 'ok',
      data: {
        allowance: allowance ?? undefined,
        kinds: kinds ?? before?.kinds,
        games: games ?? before?.games ?? [],
        experiences: experiences ?? before?.experiences ?? [],
      },
    }
  }
  const counted = useRead(readCounts)

  const ofGames = computed(() => groupGames(counted.data?.games ?? []))
  /** The chosen game stays in the list even after its last clip was deleted. */
  let lastChosen: GameGroup | undefined
  const games = computed(() => {
    const chosen = ofGames.value.find(({ key }) => key === game.value)
    if (chosen) lastChosen = chosen
    if (chosen || game.value === ALL || lastChosen?.key !== game.value) return ofGames.value
    return [...ofGames.value, { ...lastChosen, count: 0 }]
  })

  const onlyGame = computed(() =>
    game.value === ALL && ofGames.value.length === 1 ? ofGames.value[0]?.key : game.value,
  )
  const experiences = computed<ExperienceChip[]>(() =>
    (counted.data?.experiences ?? []).flatMap(({ gameName, ugc: { ugcExperienceId: key, name, iconUrl }, count }) =>
      key && name && normalizeGameName(gameName ?? '') === onlyGame.value ? [{ key, name, count, iconUrl }] : [],
    ),
  )

  return {
    /** Loads the counts again. The old ones stay visible meanwhile. */
    refresh: counted.refresh,
    allowance: computed(() => counted.data?.allowance),
    kinds: computed(() => counted.data?.kinds),
    games,
    experiences,
    gameName: (key: string) => games.value.find((each) => each.key === key)?.label,
  }
}
