/*
 * Joins the form for the bot's greeting with the server's channels, and derives from the fields
 * whether the form can be saved. Settings and server are read separately: only the form's own
 * state locks it, and a failed read of the server gives an empty one instead.
 */
import { computed } from 'vue'
import { useI18n } from 'vue-i18n'
import { useRead } from '../../../core/service/use-read.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { useManagementApi } from '../api/management-api.ts'
import type { DiscordGuild, DiscordWelcome } from '../api/publishing-api.ts'
import { onReadFailed } from '../frame/on-read-failed.ts'
import { useSharedForm } from '../frame/shared-form.ts'

/**
 * The form's content as long as there are no stored settings.
 */
const NOTHING: DiscordWelcome = { enabled: false, channelId: null, message: '', defaultMessage: '' }
/** Used if the bot isn't connected to the server. */
const NO_GUILD: DiscordGuild = { available: false, name: null, memberCount: 0, channels: [] }

/** The bot's greeting: the stored settings, and the changes in the form. */
export function useDiscordWelcome() {
  const { t } = useI18n()
  const word = (key: string) => t(`pages.mgmt.discordBot.welcome.${key}`)
  const toast = useKestovaToast()
  const { getDiscordWelcome, getDiscordGuild, updateDiscordWelcome } = useManagementApi()

  const guild = useRead(getDiscordGuild)
  const form = useSharedForm<DiscordWelcome>({
    empty: NOTHING,
    read: getDiscordWelcome,
    // Sends the three fields that can be changed, without `defaultMessage`. `form` can be used in
    // here because this runs only after the constant has been assigned.
    async save({ enabled, channelId, message }) {
      const saved = await updateDiscordWelcome({ enabled, channelId, message })
      // Otherwise the field would differ from the stored message right after saving. If the update
      // fails, this isn't reached and the typed text stays.
      form.fields.message = saved.message // the service has replaced shortcodes by emoji
      return saved
    },
    done: () => word('saved'),
    failed: () => word('saveFailed'),
  })
  // Only a failure to read the settings shows this toast, not one to read the server.
  onReadFailed(form.record, () => toast.showError(word('loadFailed')))

  const isBlank = computed(() => form.fields.message.trim() === '')
  // A greeting that is switched off needs no channel, so it can be saved with `channelId` null. A
  // blank message prevents saving in either case.
  const needsChannel = computed(() => form.fields.enabled && !form.fields.channelId)
  const canSave = computed(() => form.isChanged.value && !needsChannel.value && !isBlank.value)

  return {
    ...form,
    guild: computed(() => guild.data ?? (guild.status === 'error' ? NO_GUILD : undefined)),
    isLocked: computed(() => !form.isReady.value || form.isSaving.value),
    isBlank,
    needsChannel,
    canSave,
    // Has to follow `...form`, whose `save` it replaces. It returns false, without a request, if
    // the form can't be saved.
    save: async () => canSave.value && form.save(),
  }
}
