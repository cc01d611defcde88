/** Voice recordings: made with the microphone, one at a time, and played in the note. */
import type { Editor } from 'hugerte'
import { addBlockRules } from '../shared/block-rules'
import { setCaretAfter } from '../shared/caret'
import { insertBlockHtml } from '../shared/decoration-caret'
import { findInNote } from '../shared/dom'
import { delegateEvent, later, listen, sendTask, showMessage, type NoArguments } from '../shared/events'
import { makeResourceFileName } from '../shared/file-names'
import { newResourceGuid } from '../shared/ids'
import { checkBlockWeightLimit } from '../shared/limits'
import { recoverFailedResources } from '../shared/resources'
import { BLOCK, buildAudioBlock, newAudioId, RECORDING_VIEW } from './audio-block'
import { LOST_TEXT, NO_MICROPHONE_TEXT, type AudioBlockController } from './audio-block-controller'
import {
  audioPause,
  changeToReadyStatus,
  idOf,
  listenAudioProgress,
  pauseAllRecordings,
  play,
  showPlaybackView,
} from './playback'
import { protectRunningRecording } from './protection'
import { hasAudioInput } from './recorder'
import { AudioRegistry } from './registry'
import { allowRenaming, toReadyOnlyStatus } from './renaming'
import { parseRecording, serializeRecording } from './stored-recordings'

declare module '../shared/events' {
  interface NoteEvents {
    /** Both finish and store a recording in progress; only the first tells the user. */
    endRecordingAudio: NoArguments
    cancelRecordingAudio: NoArguments
  }
}

/** No undo level is added for this long after the end button. */
const SAVING_MS = 300

export default function qnoteaudio(editor: Editor) {
  const registry = (editor.metaDataAudioMedia = new AudioRegistry(editor))
  addBlockRules(editor, 'qnote-audio', {
    parse: (stored) => parseRecording(editor, stored),
    serialize: serializeRecording,
  })

  editor.addCommand('InsertQnoteAudio', () => void insertRecording(editor))
  editor.addCommand('clearQnoteAudioContext', () => registry.clear())
  editor.addCommand('stopQnoteAudio', () => pauseAllRecordings(editor))
  editor.ui.registry.addButton('qnoteaudio', {
    text: '插入录音',
    onAction: () => editor.execCommand('InsertQnoteAudio'),
  })

  listen(editor, 'endRecordingAudio', () => endAll(editor, true))
  listen(editor, 'cancelRecordingAudio', () => endAll(editor, false))
  listen(editor, 'QnoteChange', () => forgetRemovedBlocks(editor))
  // A running or paused recording can go with what is dragged away. A block that is being moved is back a moment later.
  editor.on('input NodeChange', () => {
    if (registry.recording)
      later(editor, 0, () => findInNote(editor, RECORDING_VIEW).length || forgetRemovedBlocks(editor))
  })
  editor.on('remove', () => registry.clear())
  editor.on('Undo Redo', () => settleAfterUndo(editor))
  editor.on('init', () => listenAudioProgress(editor))
  wireButtons(editor)
  allowRenaming(editor)
  protectRunningRecording(editor)
}

function endAll(editor: Editor, announce: boolean) {
  for (const controller of editor.metaDataAudioMedia.controllers) void controller.end(announce)
}

async function insertRecording(editor: Editor) {
  if (checkBlockWeightLimit(editor, { name: 'qnote-audio' })) return
  if (!(await hasAudioInput())) return showMessage(editor, 'error', NO_MICROPHONE_TEXT)
  const isGranted = await new Promise<boolean>((resolve) => {
    editor.addCommand('notifyMicroPhoneRet', (_ui, answer: boolean) => resolve(answer))
    editor.execCommand('isMicroPhoneGranted')
  })
  if (!isGranted) return showMessage(editor, 'error', '麦克风权限未开启')
  if (editor.removed) return
  endAll(editor, false)
  pauseAllRecordings(editor)

  const registry = editor.metaDataAudioMedia
  const [id, guid] = [newAudioId(editor), newResourceGuid()]
  const controller = registry.add(id, registry.maxRecordingIndex + 1)
  sendTask(editor, 'INSERT_SUCCESS', { btn_name: '18' })
  // All that happens to the block from now on goes into this one undo level.
  editor.undoManager.transact(() =>
    insertBlockHtml(editor, buildAudioBlock(id, { guid, filename: makeResourceFileName('RECD', guid) }, 'recording')),
  )
  if (controller.pluginElement) await controller.create()
}

function wireButtons(editor: Editor) {
  function onButton(action: string, handler: (id: string) => unknown) {
    delegateEvent(editor, `.plugin-audio-btn__${action}`, 'click', (button) => {
      const id = idOf(button)
      // The button may be replaced, and the click is still on its way up from it.
      later(editor, 0, () => handler(id))
    })
  }
  function onRecordingButton(action: string, handler: (controller: AudioBlockController) => unknown) {
    onButton(action, (id) => {
      const controller = editor.metaDataAudioMedia.find(id)
      if (!controller?.pluginElement) return
      setCaretAfter(editor, controller.pluginElement)
      handler(controller)
    })
  }

  onRecordingButton('stop', (controller) => controller.stop())
  onRecordingButton('continue', (controller) => controller.continue())
  onRecordingButton('end', (controller) => {
    editor.audiosaving = true
    later(editor, SAVING_MS, () => (editor.audiosaving = false))
    return controller.end()
  })
  onButton('play', (id) => toReadyOnlyStatus(editor) || play(editor, id))
  onButton('audio-play', (id) => play(editor, id))
  onButton('audio-pause', (id) => audioPause(editor, id))

  const recover = () => recoverFailedResources(editor, '录音')
  delegateEvent(editor, `${BLOCK}.load-error.canrecover`, 'dblclick', recover)
  delegateEvent(editor, '.plugin-audio-null-retry', 'click', recover)
}

function reportInterruption(editor: Editor) {
  if (editor.metaDataAudioMedia.recording) showMessage(editor, 'warning', LOST_TEXT)
}

function forgetRemovedBlocks(editor: Editor) {
  reportInterruption(editor)
  editor.metaDataAudioMedia.pruneAudioRegistry()
}

/**
 * No recording goes on through an undo or a redo, and nothing goes on playing. A level that was taken during a recording
 * shows it as running, also when it has ended since.
 */
function settleAfterUndo(editor: Editor) {
  const registry = editor.metaDataAudioMedia
  reportInterruption(editor)
  toReadyOnlyStatus(editor)
  registry.adoptBlocks()
  for (const id of findInNote(editor, RECORDING_VIEW).map(idOf))
    if (!showPlaybackView(editor, id)) registry.find(id)?.clear()
  registry.pruneAudioRegistry()
  for (const view of findInNote(editor, `${BLOCK} .playing`)) changeToReadyStatus(editor, idOf(view))
}
