/** What the plug-ins ask of the program around them: toasts, log, analytics, links, the microphone, missing files. */
import type { Editor } from 'hugerte'
import { sendTask } from '@/analytics/entry-points'
import { NOTE_DATA_ANALYTICS_TRACE_EVENT } from '@/analytics/events/note'
import { hybridBridgeAsync } from '@/base/bridge'
import { isWeb } from '@/base/common/build'
import { commonLog } from '@/base/common/log'
import { eventBus } from '@/base/event-bus'
import { openBrowser } from '@/base/system-calls'
import { getPeviewUrl, statFile } from '@/data/files'
import { sourcePath } from '@/data/files/source-path'
import { getResourceMap } from '@/notes/services/resource-lookups'
import { showToast } from '@/ui-kit/feedback/message'
import { focusContent } from '../shared/caret'
import { findAll } from '../shared/dom'
import { errorText, fire, listen, showMessage } from '../shared/events'

/** A note comes from anywhere, and the system would start a program for other kinds of address. */
const OPENABLE = /^(?:https?:\/\/|mailto:)/i

export function provideHostServices(editor: Editor) {
  for (const name of ['ShowMessage', 'showMessage'] as const)
    listen(editor, name, ({ message, msType }) => showToast(message, msType))
  listen(editor, '_log', ({ message }) => commonLog(message))
  listen(editor, 'sendTask', ({ name, params }) => {
    const events: Partial<Record<string, string>> = NOTE_DATA_ANALYTICS_TRACE_EVENT
    const eventId = events[`${isWeb ? 'WEB' : 'PC'}_MCE_${name}`]
    if (eventId) sendTask({ eventId, params })
  })

  const openLink = (url?: string | null) => url && OPENABLE.test(url) && openBrowser(url)
  listen(editor, 'QnoteOpenUrl', ({ url }) => openLink(url))
  editor.addCommand('OpenQnoteShareLink', (_ui, url?: string) => void openLink(url))

  editor.addCommand('isMicroPhoneGranted', async () => {
    // In the web build the browser asks the user itself.
    const isGranted = isWeb || (await hybridBridgeAsync('common/askForMediaAccess').catch(() => false))
    editor.execCommand('notifyMicroPhoneRet', false, isGranted)
  })
  editor.addCommand('stopQnoteVideo', () => {
    for (const video of findAll<HTMLVideoElement>(editor.getBody(), 'video')) video.pause()
  })
  editor.addCommand('removePasteBin', () => void editor.dom.remove('mcepastebin'))
  editor.addCommand('focusContent', () => focusContent(editor))

  const stopRecovering = eventBus.on('notedoc-recover-download-start', ({ type, guids }) => {
    if (type === 'note') void recoverFiles(editor, guids)
  })
  editor.on('remove', () => stopRecovering())
}

/** Fetching is the sync service's work; this looks whether the files have arrived since. */
async function recoverFiles(editor: Editor, guids: string[]) {
  fire(editor, 'QnoteRecoverStart', { guids })
  const found = await Promise.all(guids.map(isFileThere))
  if (editor.removed) return
  const missing = guids.filter((_guid, index) => !found[index])
  fire(editor, 'QnoteRecoverSuccess', { guids: guids.filter((guid) => !missing.includes(guid)) })
  fire(editor, 'QnoteRecoverFailed', { guids: missing })
  if (missing.length) showMessage(editor, 'warning', '恢复失败，请稍后再试')
}

async function isFileThere(guid: string): Promise<boolean> {
  const metaId = getResourceMap()[guid]?.metaId
  try {
    const address = metaId && (await getPeviewUrl(metaId)).origin
    return Boolean(address && (await statFile(sourcePath(address))))
  } catch (error) {
    commonLog(`The file of ${guid} could not be looked up: ${errorText(error)}`, 'error')
    return false
  }
}
