/** What the plug-ins ask of the program around them: toasts, log, analytics, links, the microphone, missing files. */
import type { Editor } from 'hugerte'
import { errorText } from '@/base/common/error-text'
import { sendTask } from '@/analytics/entry-points'
import { NOTE_DATA_ANALYTICS_TRACE_EVENT } from '@/analytics/events/note'
import { hybridBridgeAsync } from '@/base/bridge'
import { isWeb } from '@/base/common/build'
import { commonLog } from '@/base/common/log'
import { eventBus } from '@/base/event-bus'
import { openBrowser } from '@/base/system-calls'
import { t } from '@/base/texts'
import { getPeviewUrl, statFile } from '@/data/files'
import { sourcePath } from '@/data/files/source-path'
import { getResourceMap } from '@/notes/services/resource-lookups'
import { showToast } from '@/ui-kit/feedback/message'
import { focusContent } from '../shared/caret'
import { closest, findAll } from '../shared/dom'
import { fire, listen, showMessage } from '../shared/events'
import { translateLabel } from './labels'

const ZOOM_NOTICE_MS = 1000
/**
 * The buttons value is a bit mask, so comparing for equality excludes a drag with a second button
 * held, which gives 3.
 */
const MAIN_BUTTON = 1

export function provideHostServices(editor: Editor) {
  // The engine ignores the case of event names, so this also hears "showMessage".
  listen(editor, 'ShowMessage', ({ message, msType }) => showToast(translateLabel(message), msType))
  listen(editor, 'InsertSuccessNotice', () => showToast(t('home.note-inserted'), 'success'))
  // A zoom of 1.5 is shown as "150%".
  listen(editor, 'PageZoomChange', ({ zoom }) => showToast(`${zoom * 100}%`, 'info', ZOOM_NOTICE_MS))
  listen(editor, '_log', ({ message }) => commonLog(message))
  listen(editor, 'sendTask', ({ name, params }) => {
    const events: Partial<Record<string, string>> = NOTE_DATA_ANALYTICS_TRACE_EVENT
    // An event name without an entry for this platform is dropped silently.
    const eventId = events[`${isWeb ? 'WEB' : 'PC'}_MCE_${name}`]
    if (eventId) sendTask({ eventId, params })
  })

  const openLink = (url?: string | null) => url && openBrowser(url)
  listen(editor, 'QnoteOpenUrl', ({ url }) => openLink(url))
  editor.addCommand('OpenQnoteShareLink', (_ui, url?: string) => void openLink(url))

  // The answer goes back through a second command, because execCommand doesn't wait for this
  // promise. A bridge call that fails counts as a refusal.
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

  reportDrags(editor)
  followRecovery(editor)
}

function reportDrags(editor: Editor) {
  // A drag can start on a node deep inside a block, so the enclosing tagged element is reported.
  // Without one nothing is fired.
  editor.on('dragstart', ({ target }) => {
    const element = closest(target as Node, '[data-qnote-tag]')
    if (element) fire(editor, 'QnoteGhostMoveStart', { tag: element.dataset.qnoteTag!, element })
  })
  // Worked out anew at each mouse move, so after the button is released the flag keeps its value
  // until the pointer moves again.
  editor.on('mousemove', ({ buttons }) => {
    editor.qnoteSelctionChanging = buttons === MAIN_BUTTON && !editor.QnoteIsDragging && !editor.selection.isCollapsed()
  })
}

/**
 * The event bus is shared and outlives the editor, so both subscriptions have to end when the
 * editor is removed.
 */
function followRecovery(editor: Editor) {
  const stops = [
    eventBus.on('notedoc-recover-download-start', ({ type, guids }) => {
      if (type === 'note') void recoverFiles(editor, guids)
    }),
    // The sync service reports on files that it fetches, whoever has asked for them.
    eventBus.on('notedoc-recover-download-end', async ({ type, data }) => {
      if (type !== 'note') return
      const guids = await filesPresent(data.map(({ guid }) => guid))
      // The editor may have been removed while the files were looked up.
      if (editor.removed) return
      // No start may have been announced for these files, so it is fired just before the success.
      // Files that aren't there are left out and not reported as failed.
      fire(editor, 'QnoteRecoverStart', { guids })
      fire(editor, 'QnoteRecoverSuccess', { guids })
    }),
  ]
  editor.on('remove', () => stops.forEach((stop) => stop()))
}

/** Fetching is the sync service's work; this looks whether the files have arrived since. */
async function recoverFiles(editor: Editor, guids: string[]) {
  fire(editor, 'QnoteRecoverStart', { guids })
  const present = await filesPresent(guids)
  if (editor.removed) return
  // For guids a, b and c with b absent, success gets a and c, failure gets b, and the warning
  // appears. Both events are fired even with an empty list.
  const missing = guids.filter((guid) => !present.includes(guid))
  fire(editor, 'QnoteRecoverSuccess', { guids: present })
  fire(editor, 'QnoteRecoverFailed', { guids: missing })
  if (missing.length) showMessage(editor, 'warning', '恢复失败，请稍后再试')
}

/**
 * The lookups run at once, and their results keep the order of the guids, so the index matches
 * each result to its guid.
 */
async function filesPresent(guids: string[]): Promise<string[]> {
  const found = await Promise.all(guids.map(isFileThere))
  return guids.filter((_guid, index) => found[index])
}

/**
 * Goes from the guid to its metaId, then to the preview address and the path on disk. A resource
 * without a metaId counts as absent and isn't logged. An error in the lookup is logged and gives
 * false, so that one bad file doesn't make filesPresent reject for the others.
 */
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
