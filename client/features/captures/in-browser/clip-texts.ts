import { useI18n } from 'vue-i18n'
import { useClock } from '../../../core/time/clock.ts'
import { formatRelativeTime } from '../../../core/time/relative-time.ts'
import { clipDisplayTitle } from '../../../domain/captures/names.ts'
import { cloudClipDate, cloudClipGameName, type CloudClip } from '../../../domain/cloud/index.ts'

/** The title of a clip in the cloud, and the line below it. */
export function useClipTexts() {
  const { t, locale } = useI18n()
  const clock = useClock()
  return {
    titleOf: ({ title }: CloudClip) => clipDisplayTitle(title) ?? t('pages.content.cloud.untitled'),
    factsOf: (clip: CloudClip) =>
      [
        cloudClipGameName(clip),
        clip.ugc?.name && t('common.ugc.label', { name: clip.ugc.name }),
        formatRelativeTime(cloudClipDate(clip), locale.value, 'narrow', clock.value),
      ].filter(Boolean),
    /** The friend who sent the clip, if one did. */
    senderOf: ({ origin, sharedByDisplayName: name }: CloudClip) =>
      origin !== 'SHARE_CONNECT'
        ? undefined
        : name
          ? t('pages.content.cloud.sharedBy', { name })
          : t('pages.content.cloud.sharedByUnknown'),
  }
}
