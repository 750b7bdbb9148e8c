import { computed, reactive, ref, shallowRef } from 'vue'
import { useI18n } from 'vue-i18n'
import { readResult } from '../../../core/service/quiet.ts'
import { takeOver } from '../../../core/service/take-over.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { useManagementApi } from '../api/management-api.ts'
import type { DiscordGuild, DiscordWelcome, DiscordWelcomeSettings } from '../api/publishing-api.ts'
import { useFreshLoad } from '../frame/section-opened.ts'
import { useStaffActions } from '../frame/staff-actions.ts'

/** Where the bot is not connected there is no server to read. */
const NO_GUILD: DiscordGuild = { available: false, name: null, memberCount: 0, channels: [] }

const settingsOf = ({ enabled, channelId, message }: DiscordWelcomeSettings) => ({ enabled, channelId, message })

/** How the bot greets new members: the saved settings, and what is typed over them. */
export function useDiscordWelcome() {
  const { t } = useI18n()
  const word = (key: string) => t(`pages.mgmt.discordBot.welcome.${key}`)
  const toast = useKestovaToast()
  const { getDiscordWelcome, getDiscordGuild, updateDiscordWelcome } = useManagementApi()

  const saved = shallowRef<DiscordWelcome>()
  const guild = shallowRef<DiscordGuild>()
  const hasFailed = ref(false)
  const [enabled, channelId, message] = [ref(false), ref<string | null>(null), ref('')]

  function fillIn(next: DiscordWelcome) {
    saved.value = next
    enabled.value = next.enabled
    channelId.value = next.channelId
    message.value = next.message
  }

  async function load() {
    const [welcome, server] = await Promise.all([
      readResult(getDiscordWelcome(), 'Failed to load the Discord welcome message:'),
      getDiscordGuild().catch(() => NO_GUILD),
    ])
    guild.value = server
    hasFailed.value = welcome.status !== 'ok'
    if (welcome.status !== 'ok') return toast.showError(word('loadFailed'))
    // What was typed stays when a save has to look what became of it.
    if (isChanged.value) saved.value = welcome.data
    else fillIn(welcome.data)
  }
  useFreshLoad(load)

  const { running, run } = useStaffActions(load)

  const isLocked = computed(() => !saved.value || running.value !== '')
  const isBlank = computed(() => message.value.trim() === '')
  const needsChannel = computed(() => enabled.value && !channelId.value)
  const isChanged = computed(
    () =>
      saved.value !== undefined &&
      (enabled.value !== saved.value.enabled ||
        channelId.value !== saved.value.channelId ||
        message.value !== saved.value.message),
  )
  const canSave = computed(() => isChanged.value && !needsChannel.value && !isBlank.value)

  async function send() {
    const typed = reactive({ enabled, channelId, message })
    const current = await getDiscordWelcome()
    const hasChanged = takeOver(typed, settingsOf(saved.value ?? current), settingsOf(current))
    saved.value = current
    if (hasChanged) return toast.showWarning(t('toast.changedMeanwhile'))
    fillIn(await updateDiscordWelcome(settingsOf(typed)))
    toast.showSuccess(word('saved'))
  }

  return {
    saved,
    guild,
    hasFailed,
    enabled,
    channelId,
    message,
    isLocked,
    isBlank,
    needsChannel,
    canSave,
    isSaving: computed(() => running.value !== ''),
    load,
    save: async () => canSave.value && run('save', send, word('saveFailed')),
  }
}
