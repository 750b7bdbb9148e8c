/*
 * Gathers pictures for game names from the host, the stored addresses and the service, and merges
 * them into one computed map. Once started, timed passes take in what is stored, ask the service
 * for names that still lack an icon, and end when no name is wanted. The sets `settled` and
 * `failed` and the counts in `tries` decide which names a pass leaves out. Whatever the service
 * finds goes both into memory and into the store, and a picture reported as broken is removed from
 * the place it came from.
 */
import { computed, onScopeDispose, shallowRef } from 'vue'
import { getBridge } from '../../../core/build.ts'
import { readStoredJson, writeStored } from '../../../core/stored-values.ts'
import { useGamesApi, type GameMatch } from '../games-api.ts'
import { artMapOf, dropFailedArt, iconLookupOutcome, type ArtAddresses } from './game-art.ts'
import { isRealGameName, normalizeGameName } from '../game-names.ts'

interface KnownArt {
  readonly icons: ArtAddresses
  readonly covers: ArtAddresses
}

const STORE_KEY = 'kestova.captures.gameIcons'
const STORE_VERSION = 3
const STORE_VERSION_WITHOUT_COVERS = 2
const NAMES_PER_PASS = 100
const PASS_MS = 1500
const MAX_TRIES = 20

const NO_ART: KnownArt = { icons: {}, covers: {} }

/**
 * Stored values may have any shape. `Object` turns null or undefined into an empty object, and
 * entries without a usable address or a real game name are dropped.
 */
const readAddresses = (value: unknown): ArtAddresses =>
  Object.fromEntries(
    Object.entries(Object(value)).filter(([key, url]) => typeof url === 'string' && url !== '' && isRealGameName(key)),
  ) as ArtAddresses

function readArt(): KnownArt {
  const { v, icons, covers } = Object(readStoredJson(STORE_KEY))
  if (v === STORE_VERSION) return { icons: readAddresses(icons), covers: readAddresses(covers) }
  // A record of the earlier version has icons only, so those are kept and its covers start empty.
  // Any other version counts as nothing stored.
  return v === STORE_VERSION_WITHOUT_COVERS ? { ...NO_ART, icons: readAddresses(icons) } : NO_ART
}

const writeArt = (art: KnownArt) => writeStored(STORE_KEY, JSON.stringify({ v: STORE_VERSION, ...art }))

/**
 * For a key that both have, the address from `above` wins.
 */
const overlaid = (below: KnownArt, above: KnownArt): KnownArt => ({
  icons: { ...below.icons, ...above.icons },
  covers: { ...below.covers, ...above.covers },
})

function artIn(answers: Readonly<Record<string, GameMatch>>): KnownArt {
  const pick = (kind: 'iconUrl' | 'storeImageUrl') =>
    Object.fromEntries(
      Object.entries(answers).flatMap(([name, match]) =>
        match?.[kind] ? [[normalizeGameName(name), match[kind]]] : [],
      ),
    ) as ArtAddresses
  return { icons: pick('iconUrl'), covers: pick('storeImageUrl') }
}

/**
 * Pictures for the games of a screen's captures: icons that the host took from the games' programs, and icons and
 * covers that the service knows. What was found is kept for every window.
 */
export function useGameArtResolver(names: () => Iterable<string>) {
  const bridge = getBridge()
  const localIcons = shallowRef<ArtAddresses>({})
  const known = shallowRef(readArt())
  // Keys that need no more asking, with or without a picture, until `retryUnresolved` clears them.
  const settled = new Set<string>()
  // Keys whose stored or service picture didn't load. Nothing clears them, so `retryUnresolved`
  // doesn't ask for them again.
  const failed = new Set<string>()
  const tries = new Map<string, number>()
  let isAsking = false
  let timer: ReturnType<typeof setInterval> | undefined

  // An icon from the service or the store goes over the host's own for the same game.
  const art = computed(() => artMapOf({ ...localIcons.value, ...known.value.icons }, known.value.covers))

  /** One name for each game. Of several spellings, the one with more words is better for searching. */
  function wantedNames(): Map<string, string> {
    const wanted = new Map<string, string>()
    for (const name of names()) {
      const key = normalizeGameName(name)
      // Only a known icon spares a name the question: one with just a cover or an icon from the
      // host is still asked for.
      if (!isRealGameName(name) || settled.has(key) || failed.has(key) || known.value.icons[key]) continue
      const earlier = wanted.get(key)
      // After "Rocket-League", the spelling "rocket league" takes its place under the same key; a
      // later spelling with a space doesn't replace that one.
      if (earlier === undefined || (!earlier.includes(' ') && name.trim().includes(' '))) wanted.set(key, name.trim())
    }
    return wanted
  }

  const usable = (addresses: ArtAddresses): ArtAddresses =>
    Object.fromEntries(Object.entries(addresses).filter(([key]) => !failed.has(key)))

  // Takes in what other windows have stored. Failed keys are left out, or a broken address would
  // come back from the store with the next pass.
  function mergeStored() {
    const { icons, covers } = readArt()
    known.value = overlaid({ icons: usable(icons), covers: usable(covers) }, known.value)
  }

  function judge(key: string, answers: Readonly<Record<string, GameMatch>> | undefined, name: string) {
    const hasArt = known.value.icons[key] !== undefined
    const count = (tries.get(key) ?? 0) + 1
    const outcome = iconLookupOutcome({ hasArt, answered: answers !== undefined, record: answers?.[name] })
    // The first 19 retries are counted and the 20th try settles the name, so a lookup that stays
    // pending or keeps failing can't hold the timer for good.
    if (outcome === 'retry' && count < MAX_TRIES) {
      tries.set(key, count)
      return
    }
    settled.add(key)
    tries.delete(key)
  }

  async function ask(wanted: readonly (readonly [key: string, name: string])[]) {
    // A failed request becomes undefined, which `judge` tells from an answer without the name: the
    // first is tried again, the second settles it.
    const answers = await useGamesApi()
      .searchExternalGamesBatch(
        wanted.map(([, name]) => name),
        { unmatchedIcons: true },
      )
      .catch(() => undefined)
    const found = artIn(answers ?? {})
    if (Object.keys(found.icons).length + Object.keys(found.covers).length > 0) {
      known.value = overlaid(known.value, found)
      // The store is read again just before writing, so that what another window saved during the
      // request is kept.
      writeArt(overlaid(readArt(), found))
    }
    // This comes after the merge, because `judge` looks in `known` for an icon that has just
    // arrived.
    for (const [key, name] of wanted) judge(key, answers, name)
  }

  async function runPass() {
    // A request may outlast the interval; ticks that fall into it are skipped, so no name is asked
    // for twice at once.
    if (isAsking) return
    isAsking = true
    mergeStored()
    const wanted = [...wantedNames()].slice(0, NAMES_PER_PASS)
    if (wanted.length > 0) await ask(wanted)
    isAsking = false
    // Counted afresh, since names to retry, names beyond the first 100 and names added meanwhile
    // all keep the timer going.
    if (wantedNames().size === 0) stop()
  }

  function startCoverResolver() {
    // Repeated calls share one timer, and the first pass doesn't wait for it.
    timer ??= setInterval(() => void runPass(), PASS_MS)
    void runPass()
  }

  function stop() {
    clearInterval(timer)
    timer = undefined
  }

  async function readLocalIcons() {
    const icons = await bridge?.media.getGameIcons().catch(() => undefined)
    // Without a host, or when it fails, the icons read earlier stay.
    if (!icons) return
    const ofGames = icons.filter(({ name }) => isRealGameName(name))
    localIcons.value = Object.fromEntries(ofGames.map(({ name, iconUrl }) => [normalizeGameName(name), iconUrl]))
  }

  void readLocalIcons()
  const stopListening = bridge?.media.onGameIconsChanged(() => void readLocalIcons())
  onScopeDispose(() => {
    stop()
    stopListening?.()
  })

  return {
    art,
    startCoverResolver,
    retryUnresolved() {
      settled.clear()
      tries.clear()
      startCoverResolver()
    },
    /** A picture that does not load makes room for the next best one. */
    reportFailedArt(game: string, url: string) {
      const key = normalizeGameName(game)
      const local = { icons: localIcons.value, covers: {} }
      const kept = dropFailedArt(local, key, url)
      // `dropFailedArt` gives back the same object when the address was not in it, so identity
      // tells whether the host's icon was the broken one.
      if (kept !== local) {
        localIcons.value = kept.icons
        return
      }
      const rest = dropFailedArt(known.value, key, url)
      // An address that is no longer in use changes nothing and doesn't mark the game as failed.
      if (rest === known.value) return
      known.value = rest
      failed.add(key)
      settled.delete(key)
      tries.delete(key)
      writeArt(dropFailedArt(readArt(), key, url))
    },
  }
}
