/** What the user has filled in, its check, and its way to the server. It stays filled until the report has arrived. */
import { computed, reactive, ref, type Ref } from 'vue'
import xss from 'xss'
import { sendTask } from '@/analytics/entry-points'
import { COMMON_DATA_ANALYTICS_SINGLE_EVENT as EVENT } from '@/analytics/events'
import { getBrowser } from '@/base/browser'
import { getAppVersion, isWeb } from '@/base/common/build'
import { commonLog } from '@/base/common/log'
import { Storage } from '@/base/common/storage'
import { isOldUserByeVersion, setNewUserFlag } from '@/base/first-run'
import { LanguageManager } from '@/state/language-manager'
import { uploadLog } from '@/state/log-upload'
import { useSystemStore } from '@/state/system-store'
import type { Attachment } from './attachments'
import { handleHttpFiveCodeErr } from './failure'
import { feedbackApi, type FeedbackReport } from './feedback-api'

export const MAX_DESCRIPTION = 300
export const MAX_CONTACT = 50

const CONSENT_CLOSES_MS = 100
const NEXT_SUBMIT_AFTER_MS = 1000

/** The ids of the types, in the order in which the usage reports count them from 1. */
const REPORTED_TYPES = [1, 6, 10, 11, 12, 7]

/**
 * Type 0 stands for "none chosen": it is falsy, which `canSubmit` and `checkDataComplete` rely on.
 * Each call makes a new object, so a reset never shares one with the live form.
 */
const emptyForm = () => ({ type: 0, description: '', phone: '' })

export function useFeedbackForm(attachments: Ref<Attachment[]>) {
  const { sys } = useSystemStore()
  const formData = reactive(emptyForm())
  const errors = reactive({ isTypeEmpty: false, isDetailsEmpty: false, isDetailsOverLength: false })
  const dialogs = reactive({ code: false, consent: false })
  const isUploadLog = ref(!isWeb && !LanguageManager.getIsStrictComp())
  const isSubmiting = ref(false)
  const lastCode = Storage.getItem('preFeedbackCode')
  const feedbackCode = ref(typeof lastCode === 'string' ? lastCode : '')

  // One filled field or one attachment is enough here. What is still missing is marked only on
  // submitting, by `checkDataComplete`. The length counts surrounding spaces too.
  const canSubmit = computed(() => {
    const isBegun = Object.values(formData).some(Boolean) || attachments.value.length > 0
    return isBegun && !isSubmiting.value && formData.description.length <= MAX_DESCRIPTION
  })

  function chooseType(type: number) {
    formData.type = type
    errors.isTypeEmpty = false
  }

  function handleDescriptionInput(text: string) {
    errors.isDetailsEmpty = !text
    errors.isDetailsOverLength = text.length > MAX_DESCRIPTION
  }

  // Sets all three flags anew before reading them, so no mark from an earlier attempt can block
  // this one. The text is trimmed first: a description of nothing but spaces counts as empty.
  function checkDataComplete() {
    errors.isTypeEmpty = !formData.type
    handleDescriptionInput(formData.description.trim())
    return !Object.values(errors).some(Boolean)
  }

  async function submit() {
    // The first call only opens the dialog. The call from within it finds `consent` true and
    // passes.
    if (!dialogs.consent && isOldUserByeVersion()) {
      dialogs.consent = true
      return
    }
    setNewUserFlag()
    // Runs before the check of the fields, so the dialog also closes when something is missing and
    // the marks in the form come into view.
    setTimeout(() => (dialogs.consent = false), CONSENT_CLOSES_MS)
    // A double click on "Agree and submit" comes here twice.
    if (isSubmiting.value || !checkDataComplete()) return
    // Set before the first `await`, so a second call in the same moment already finds it true and
    // returns.
    isSubmiting.value = true
    // Counts attempts, not arrivals: it comes before the server's answer, and a repeated attempt
    // is counted again.
    reportSubmission()
    try {
      const { code, id } = await feedbackApi.sumbitFeedbackInfo(report())
      feedbackCode.value = String(code ?? '')
      dialogs.code = true
      // Read back as `lastCode` when the form is next set up, so the last code outlives the page.
      Storage.setItem('preFeedbackCode', feedbackCode.value)
      commonLog(`feedback id:${id}`)
      if (isUploadLog.value) uploadLog(id, String(Date.now()))
      // After a success the form is still filled, so the button stays off for another second.
      // After a failure it is free at once.
      setTimeout(() => (isSubmiting.value = false), NEXT_SUBMIT_AFTER_MS)
    } catch (error) {
      handleHttpFiveCodeErr(error)
      isSubmiting.value = false
    }
  }

  // Built at the moment of sending. Both free texts are trimmed and go through `xss`, and of each
  // attachment only the address and the size are sent, not its name. Whatever isn't a Mac is sent
  // as platform 1.
  const report = (): FeedbackReport => ({
    type: formData.type,
    description: xss(formData.description.trim()),
    attachment: attachments.value.map(({ url, size }) => ({ url, size })),
    phone: xss(formData.phone.trim()),
    platform: sys.isMac || sys.isMacWeb ? 2 : 1,
    versionName: getAppVersion(),
    browser: getBrowser(),
    clientType: isWeb ? 'web' : 'pc',
  })

  function reportSubmission() {
    // Type 10 is at index 2 and is reported as 3. A type that isn't in the list has index -1 and
    // is reported as 0.
    const type = REPORTED_TYPES.indexOf(formData.type) + 1
    if (!isWeb) sendTask({ eventId: EVENT.PC_SUBMIT_TYPE_REPORT, params: { type } })
    sendTask({
      eventId: isWeb ? EVENT.WEB_SET_PAGE_FEEDBACK_SUBMIT : EVENT.PC_SET_PAGE_FEEDBACK_SUBMIT,
      params: { is_appendix: Number(attachments.value.length > 0), is_upload: Number(isUploadLog.value) },
    })
  }

  /** The user has seen the code. */
  function finish() {
    dialogs.code = false
    // Assigns into the existing reactive object, because the page holds a reference to it.
    // `feedbackCode` is left as it is.
    Object.assign(formData, emptyForm())
    attachments.value = []
  }

  return {
    ...{ formData, errors, dialogs, isUploadLog, feedbackCode, canSubmit },
    ...{ chooseType, handleDescriptionInput, submit, finish },
  }
}
