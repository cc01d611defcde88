/** Takes one block from the start of its recording to its stored file. Whatever goes wrong, the microphone ends off. */
import type { Editor } from 'hugerte'
import { errorText } from '@/base/common/error-text'
import { AUDIO, changeFileBlock, findFileBlock, removeFileBlock, setResourceData } from '../filemanager/file-blocks'
import { runFileCommand } from '../filemanager/file-work'
import { probeMedia } from '../filemanager/probes'
import { formatDuration } from '../shared/display-texts'
import { showMessage } from '../shared/events'
import { makeResourceFileName } from '../shared/file-names'
import { checkFileSize } from '../shared/limits'
import { translate } from '../shared/markup'
import { option } from '../shared/options'
import { fileManager } from '../shared/resources'
import { RECORDING_VIEW } from './audio-block'
import { showDuration, showPlaybackView } from './playback'
import { AudioRecorderAdapter, hasAudioInput, RecorderState } from './recorder'

/**
 * A controller drives one recorder and mirrors its state in the block's markup, which it looks up
 * by id instead of holding an element. `create` opens the microphone and starts the clock, `stop`
 * and `continue` switch between paused and recording, and `end` swaps in the playback view and
 * passes the file to `store`, which issues the upload command. The `recorder` field doubles as the
 * sign of an unfinished recording: `end` and `abandon` unset it, and `start` and `continue`
 * compare it after waiting. A failure to start or save ends in `clear`.
 */
export const NO_MICROPHONE_TEXT = '无可用麦克风'
export const LOST_TEXT = '录音添加失败'
const TICK_MS = 1000

export class AudioBlockController {
  /** The seconds recorded so far. */
  private timerDuration = 0
  private timer?: number
  private recorder?: AudioRecorderAdapter

  constructor(
    private readonly editor: Editor,
    readonly id: string,
    private readonly index: number,
  ) {}

  /** Undefined once the block is gone. */
  get pluginElement() {
    return findFileBlock(this.editor, this.id)?.block
  }

  async create() {
    // A lost microphone pauses instead of ending, so the user can go on with another one or save
    // what there is.
    this.recorder = new AudioRecorderAdapter(() => this.stop())
    // There is one such watch in the page: that of the latest recording.
    navigator.mediaDevices.ondevicechange = async () => (await hasAudioInput()) || this.stop()
    await this.start(this.recorder)
  }

  /** Pauses the recording. */
  stop() {
    // One unplugging can be reported by both the recorder and the device watch; the second report
    // stops here.
    if (this.recorder?.getState() !== RecorderState.Recording) return
    this.stopTimeCount()
    this.recorder.stop()
    this.changeView((view) => view.classList.replace('recording', 'paused'))
  }

  async continue() {
    if (!(await hasAudioInput())) return showMessage(this.editor, 'error', NO_MICROPHONE_TEXT)
    const { recorder } = this
    // Read after the device check, because the recording may have ended or resumed during that
    // wait.
    if (recorder?.getState() !== RecorderState.Paused) return
    try {
      await recorder.continue()
    } catch (error) {
      // What was recorded so far can still be saved.
      return showMessage(this.editor, 'error', failureText(error))
    }
    // If the recorder was closed while the user was being asked, its `continue` can return
    // normally. Without this comparison a clock would start for a finished recording.
    if (this.recorder !== recorder) return
    this.timeCount()
    this.changeView((view) => view.classList.replace('paused', 'recording'))
  }

  /** Finishes the recording and stores it. */
  async end(announce = false) {
    const { editor, recorder, id, index } = this
    const guid = findFileBlock(editor, id)?.resource.dataset.guid
    // A second call, say from the button just after the time limit struck, ends here.
    if (!recorder) return
    // Nothing is recorded while the microphone is still being asked for.
    if (!guid || recorder.getState() === RecorderState.Closed) {
      showMessage(editor, 'warning', LOST_TEXT)
      return this.clear()
    }
    this.stopTimeCount()
    // Unset before the first wait, so that a `clear` in the meantime can't close the recorder
    // under `recorder.end()`, which closes it itself.
    this.recorder = undefined

    const [name, createdate, filename] = [`录音${index}`, Date.now(), makeResourceFileName('RECD', guid)]
    // `showPlaybackView` reads the name and date back from the resource data and changes nothing
    // without a date, so this has to come first.
    setResourceData(editor, id, {
      'data-name': name,
      'data-filename': filename,
      'data-createdate': createdate,
      'data-index': index,
    })
    showPlaybackView(editor, id)
    this.setRecording(false)
    try {
      await this.store(new File([await recorder.end()], filename, { type: 'audio/mpeg' }), announce)
    } catch (error) {
      showMessage(editor, 'error', translate('录音失败，{0}', errorText(error)))
      this.clear()
    }
  }

  /** Throws a running recording away, and leaves the block to the caller. */
  abandon() {
    // Without a recorder even the `recording` flag stays as it is: clearing a finished block
    // mustn't reset it for a newer recording.
    if (!this.recorder) return
    this.stopTimeCount()
    this.recorder.close()
    this.recorder = undefined
    this.setRecording(false)
  }

  /** Removes the block. Whoever is leaving the note needn't wait for it any longer. */
  clear() {
    this.abandon()
    removeFileBlock(this.editor, this.id)
    this.editor.metaDataAudioMedia.pruneAudioRegistry()
    fileManager()?.onUploadProgress?.()
  }

  private async start(recorder: AudioRecorderAdapter) {
    try {
      await recorder.openRec()
    } catch (error) {
      // A start that was given up meanwhile fails silently, but `clear` runs either way.
      if (this.recorder === recorder) showMessage(this.editor, 'error', failureText(error))
      return this.clear()
    }
    if (this.recorder !== recorder) return
    this.timeCount()
    this.setRecording(true)
  }

  private async store(file: File, announce: boolean) {
    const { editor, id } = this
    if (checkFileSize(editor, file.size, AUDIO.name)) return this.clear()
    // The probe's seconds become whole milliseconds: 12.3456 gives 12345. The clock's last value
    // stands in when the probe has no duration.
    const duration = Math.floor(((await probeMedia(file, 'loadedmetadata'))?.duration ?? this.timerDuration) * 1000)
    // An undo, or a newer version of the note, may have come in between.
    if (!this.pluginElement) return showMessage(editor, 'warning', LOST_TEXT)
    setResourceData(editor, id, { 'data-duration': duration })
    showDuration(editor, id, duration)
    const callback = () => announce && showMessage(editor, 'success', '录音已保存')
    runFileCommand(editor, 'UploadFile', { uid: id, file, callback })
  }

  private timeCount() {
    this.stopTimeCount()
    // The start is moved back by what is already counted, so pauses don't count and late ticks
    // don't add up. Resuming 12 s in, at 50,000 ms, gives 38,000; the tick at 51,000 then shows 13
    // s.
    const startedAt = performance.now() - this.timerDuration * 1000
    this.timer = window.setInterval(() => {
      const elapsedMs = performance.now() - startedAt
      this.timerDuration = elapsedMs / 1000
      const time = formatDuration(this.timerDuration, 's', true)
      this.changeView((view) => view.querySelector('.recording-time')?.replaceChildren(time))
      // Checked only at ticks: with a limit of 60,000, a tick at 59,990 goes on and the next one
      // ends the recording.
      if (elapsedMs > option(this.editor, 'qnote_record_limit_time')) void this.end(true)
    }, TICK_MS)
  }

  private stopTimeCount() {
    clearInterval(this.timer)
  }

  /**
   * Shared by the whole editor and still true during a pause; plugin.ts reads it to warn when a
   * recording is cut short.
   */
  private setRecording(recording: boolean) {
    this.editor.metaDataAudioMedia.recording = recording
  }

  private changeView(change: (view: HTMLElement) => void) {
    // Paused views match too, since pausing leaves `status-recording` in place. After the playback
    // view has come in, nothing matches.
    changeFileBlock(this.editor, this.id, ({ block }) =>
      block.querySelectorAll<HTMLElement>(RECORDING_VIEW).forEach(change),
    )
  }
}

/**
 * `getUserMedia` rejects with exceptions that are told apart by `name`. Other failures, such as
 * one while loading the encoder, get the general text.
 */
function failureText(error: unknown): string {
  const name = error instanceof Error ? error.name : ''
  if (name === 'NotAllowedError') return '请确认麦克风访问权限是否开启'
  return name === 'NotFoundError' ? NO_MICROPHONE_TEXT : translate('录音失败，{0}', errorText(error))
}
