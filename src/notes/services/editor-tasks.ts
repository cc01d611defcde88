/** Waits for what the editor still has under way: recordings, uploads, and calls to the phone. */
import { UseLoginMode } from '@/base/common/app-vocabulary'
import { isWeb } from '@/base/common/build'
import { eventBus } from '@/base/event-bus'
import { currentLogin } from '@/state/browser-login'
import { useCommonStore } from '@/state/common-store'
import { NOTE_TYPE_HAND_WRITE } from '../common/records'
import { noteGlobalData } from '../editor-link'
import { NOTE_EVENT_BUS_ENUM } from '../events'
import './resource-lookups'

/** So long without a byte, and an upload isn't waited for any more, unless it may still end. */
const SILENCE_LIMIT_MS = 20_000
/** After the last upload the editor still has to save the note. */
const SAVE_AFTER_UPLOAD_MS = 500
/** The kind of call that only the editor's host can end. */
const HOST_CALL = 'lt'

/** @public */
export function saveEditorRecordingAudio() {
  globalThis.$editor?.dispatch('endRecordingAudio')
}

export function isFileUploadDone(): boolean {
  return !globalThis.$editor?.getBody()?.querySelector('[data-file-done]:not([data-file-done="1"])')
}

export async function waitEditorTaskFinished(isNeedGetContent = false): Promise<true> {
  const editor = globalThis.$editor
  if (!editor || editor.qnoteType === NOTE_TYPE_HAND_WRITE) return true
  saveEditorRecordingAudio()
  if (editor.metaDataAudioMedia?.recording || !isFileUploadDone()) await waitForUploads()
  else if (isNeedGetContent) editor.getContent()
  return true
}

/**
 * Whether a silent upload may still end. What the system has taken from the browser counts as sent, so over a slow line
 * nothing is heard of it for minutes. Without its account's login it waits until the user has signed in again; a sign-out
 * doesn't ask for that, but whether to lose the changes.
 */
async function mayUploadEnd() {
  if (!isWeb || isFileUploadDone()) return false
  const { userInfo, checkLoginMode } = useCommonStore()
  const isOwnLogin = (await currentLogin()) === userInfo.openId
  return isOwnLogin || checkLoginMode !== UseLoginMode.ACTIVE_MODE
}

function waitForUploads(): Promise<void> {
  return new Promise((resolve) => {
    const stopWaiting = () => {
      clearTimeout(limit)
      limit = undefined
      stopListening()
      if (FileManager.onUploadProgress === onUploadProgress) FileManager.onUploadProgress = undefined
    }
    const finish = (afterMs: number) => {
      stopWaiting()
      eventBus.emit('editorUploadingFinished')
      setTimeout(resolve, afterMs)
    }
    const limitSilence = () =>
      setTimeout(async () => {
        const asked = limit
        const goesOn = await mayUploadEnd().catch(() => false)
        // A byte has moved meanwhile, or the wait has ended.
        if (limit !== asked) return
        if (goesOn) limit = limitSilence()
        else finish(0)
      }, SILENCE_LIMIT_MS)
    let limit: ReturnType<typeof setTimeout> | undefined = limitSilence()
    const onUploadProgress = () => {
      if (isFileUploadDone()) return finish(SAVE_AFTER_UPLOAD_MS)
      clearTimeout(limit)
      limit = limitSilence()
    }
    const stopListening = eventBus.once('editorUploadingClose', () => {
      stopWaiting()
      resolve()
    })
    FileManager.onUploadProgress = onUploadProgress
    eventBus.emit('editorUploading')
  })
}

/** The host may ask the user first, so this has no time limit. */
export function waitCrossPlatformTaskFinished(notConfirm = false): Promise<true> {
  return new Promise((resolve) => {
    if (noteGlobalData.curCallingType === HOST_CALL) {
      eventBus.once(NOTE_EVENT_BUS_ENUM.LEAVE_INTERRUPT_LT_RES, () => resolve(true))
      eventBus.emit(NOTE_EVENT_BUS_ENUM.LEAVE_INTERRUPT_LT_REQ, notConfirm ? 'close' : '')
    } else {
      eventBus.emit(NOTE_EVENT_BUS_ENUM.LEAVE_INTERRUPT_IMEDI)
      resolve(true)
    }
  })
}
