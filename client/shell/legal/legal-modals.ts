import { computed, ref } from 'vue'

const showTOS = ref(false)
const showPrivacyPolicy = ref(false)
const showContestPolicy = ref(false)
const showSupportModal = ref(false)

const opener = (flag: typeof showTOS) => () => {
  flag.value = true
}

/** Any screen may open these; the one host in the root view shows them. */
export const useLegalModals = () => ({
  showTOS,
  showPrivacyPolicy,
  showContestPolicy,
  showSupportModal,
  /** One of the documents is being read; support is none. */
  isReading: computed(() => showTOS.value || showPrivacyPolicy.value || showContestPolicy.value),
  openTOS: opener(showTOS),
  openPrivacy: opener(showPrivacyPolicy),
  openContestPolicy: opener(showContestPolicy),
  openSupport: opener(showSupportModal),
})
