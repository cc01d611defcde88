/** The kinds of feedback that the server takes, as options of the select. */
import { computed, onActivated, shallowRef, watch } from 'vue'
import { getAppVersion, isWeb } from '@/base/common/build'
import { commonLog } from '@/base/common/log'
import { EVENT_BUS_ENUM } from '@/base/event-bus'
import { useBusEvent } from '@/base/listeners'
import { hasText, t } from '@/base/texts'
import { failureText } from '@/state/account-api'
import { useCommonStore } from '@/state/common-store'
import { LanguageManager } from '@/state/language-manager'
import { useSystemStore } from '@/state/system-store'
import { $message } from '@/ui-kit/feedback/message'
import { feedbackApi, type FeedbackType } from './feedback-api'

/**
 * Compared letter by letter with the names in the server's reply, so these must stay exactly as
 * the server spells them.
 */
const DESKTOP_ONLY = ['文件管理相关', '键鼠协同相关', 'Quor远控PC相关']

/**
 * `chosenType` is a function so that the choice is read when the network goes, not when the page
 * is set up.
 */
export function useFeedbackTypes(chosenType: () => number) {
  const store = useCommonStore()
  const types = shallowRef<FeedbackType[]>([])

  // A failure is always logged and leaves the present options in place. The user hears of it only
  // if the caller wants that and the network counts as up.
  async function handleGetFeedbackType(tellsOfFailure: boolean) {
    try {
      const all = await feedbackApi.getFeedbackType({ code: 'feedback_type', lang: LanguageManager.language })
      types.value = all.filter(({ name }) => !isWeb || !DESKTOP_ONLY.includes(name))
    } catch (error) {
      commonLog(`getFeedbackType error:${failureText(error)}`)
      if (tellsOfFailure && store.netStatus) $message.error(t('home.net-exception-check-ping'))
    }
  }

  void handleGetFeedbackType(false)
  useBusEvent(EVENT_BUS_ENUM.LISTEN_QUESTION_INFO, askForQuestionnaire)
  // Each return to the page loads the types again, and this time a failure is told. The loads at
  // setup and after a reconnect stay quiet.
  onActivated(() => Promise.all([handleGetFeedbackType(true), askForQuestionnaire()]))
  watch(
    () => store.netStatus,
    (isOnline) => {
      // Back online, the full list is loaded again. Offline, only the chosen type is kept, so that
      // the select can still show its label; with nothing chosen the id is 0, and the list
      // normally ends up empty.
      if (isOnline) void handleGetFeedbackType(false)
      else types.value = types.value.filter(({ id }) => id === chosenType())
    },
  )

  return computed(() => types.value.map((type) => ({ label: labelOf(type), value: type.id })))
}

/** A kind that is newer than this program's texts goes by the server's name for it. */
function labelOf({ id, name }: FeedbackType) {
  // Id 6 looks for `home.setDigFeedBackListLabel6`. The web version skips the program's texts and
  // shows the server's name for every type.
  const key = `home.setDigFeedBackListLabel${id}`
  return !isWeb && hasText(key) ? t(key) : name
}

/**
 * Platform is 3 for the web, 2 for macOS and 1 for anything else. The web sends no version.
 */
function askForQuestionnaire() {
  if (isWeb) return feedbackApi.questionnaireInfo({ platform: 3 })
  return feedbackApi.questionnaireInfo({ platform: useSystemStore().sys.isMac ? 2 : 1, version: getAppVersion() })
}
