import { useOwnSetting } from '../account/own-setting.ts'

/** Whether clips that friends share come to this PC by themselves. The service keeps it with the account. */
export const useAutoDownload = () =>
  useOwnSetting('autoDownloadSharedDesktop', false, { failed: 'pages.captures.cloudChoices.downloadFailed' })
