/*
 * Keeps the answers of the creator application, checks them and turns them into the request. The
 * reactive `form` is what the fields edit, and the problems and the validity are computed from it.
 * Problem texts stay hidden until `wasTried` is set by the user of this form, but `isValid` is
 * right from the start. `answers` doesn't check anything, so `isValid` has to be looked at before
 * it is sent.
 */
import { computed, reactive, ref } from 'vue'
import { useI18n } from 'vue-i18n'
import {
  type ChannelPlatform,
  channelLinkPlaceholder,
  checkChannelLink,
  CREATOR_CHANNEL_PLATFORMS,
} from '../../../domain/creators/creator-channel-links.ts'
import type { CreatorApplication } from '../../../domain/creators/creators-api.ts'

export const LIMITS = { name: 100, description: 500, channels: 8, following: 1_000_000_000 }

export interface ChannelRow {
  readonly id: number
  platform: ChannelPlatform
  url: string
}

/** Reads a whole number, also with separators: "12,500" or "12 500". */
function readCount(text: string): number | undefined {
  // NFKC turns full-width digits into plain ones, which the test below needs. Dots are dropped as
  // separators as well, so "12.500" reads as 12500.
  const digits = text.normalize('NFKC').replaceAll(/[\s.,’']/g, '')
  // Empty text, signs and letters give undefined instead of 0 or NaN, so they count as a missing
  // answer.
  const count = /^\d+$/.test(digits) ? Number(digits) : undefined
  return count !== undefined && count <= LIMITS.following ? count : undefined
}

/** The answers to the four questions, and what is missing in them. */
export function useApplicationForm(displayName: string) {
  const { t, locale } = useI18n()
  const word = (key: string, values = {}) => t(`pages.creators.apply.${key}`, values)

  const form = reactive({
    name: displayName,
    channels: [{ id: 1, platform: 'TWITCH', url: '' }] as ChannelRow[],
    following: '',
    description: '',
  })
  const following = computed(() => readCount(form.following))

  // Returns the text to show below a channel, or an empty string if its link is fine. For a link
  // of another platform, it names the detected one and adds how to switch.
  function channelError({ platform, url }: ChannelRow): string {
    const problem = checkChannelLink(platform, url)
    const example = channelLinkPlaceholder(platform)
    if (!problem) return ''
    if (problem.kind === 'wrong-platform')
      return `${word(`wrongPlatform.${problem.detected}`)} ${word('switchPlatform', { example })}`
    return problem.kind === 'empty' ? word('emptyChannel') : word('notAChannel', { example })
  }

  // Channel problems are keyed by row id and not by position, so a text stays with its row when
  // another row is removed.
  const problems = computed(() => ({
    name: form.name.trim() ? '' : word('nameRequired'),
    channels: new Map(form.channels.map((row) => [row.id, channelError(row)])),
    following: following.value === undefined ? word('followingRequired') : '',
    description: form.description.trim() ? '' : word('descriptionRequired'),
  }))
  // An empty string means no problem, so the form is valid when all texts, those of the channels
  // included, are empty.
  const isValid = computed(() => {
    const { channels, ...others } = problems.value
    return [...channels.values(), ...Object.values(others)].every((problem) => problem === '')
  })

  /** Errors are only shown after the player has tried to send the form. */
  const wasTried = ref(false)

  return {
    form,
    isValid,
    wasTried,
    problems: computed(() => (wasTried.value ? problems.value : undefined)),
    addChannel() {
      if (form.channels.length >= LIMITS.channels) return
      const used = new Set(form.channels.map(({ platform }) => platform))
      // Suggests the first platform that no row uses yet, and Twitch when all are taken.
      const platform = CREATOR_CHANNEL_PLATFORMS.find((each) => !used.has(each)) ?? 'TWITCH'
      // One above the highest id, so it is unique among the present rows: 1 and 3 give 4. This
      // needs at least one row, because Math.max of nothing is -Infinity.
      const id = Math.max(...form.channels.map((row) => row.id)) + 1
      form.channels.push({ id, platform, url: '' })
    },
    // The last row can't be removed, which addChannel relies on for its ids.
    removeChannel(id: number) {
      if (form.channels.length > 1) form.channels = form.channels.filter((row) => row.id !== id)
    },
    // Rewrites a readable number with the separators of the player's language, so "12500" becomes
    // "12,500" in English. Text that can't be read stays as typed, for the player to correct.
    groupFollowing() {
      if (following.value !== undefined) form.following = following.value.toLocaleString(locale.value)
    },
    // The fallback of 0 is only reached if the number is missing, which `isValid` rules out.
    answers: (): CreatorApplication => ({
      creatorName: form.name.trim(),
      channels: form.channels.map(({ platform, url }) => ({ platform, url: url.trim() })),
      largestFollowing: following.value ?? 0,
      contentDescription: form.description.trim(),
    }),
  }
}
export type ApplicationForm = ReturnType<typeof useApplicationForm>
