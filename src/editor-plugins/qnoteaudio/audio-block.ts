/** The markup of a recording's block: its hidden record, and the view for recording or for playing. */
import type { Editor } from 'hugerte'
import { stateRows } from '../qnotedoc/card'
import { blockAttributes, div, shownText, tag } from '../shared/block-rules'
import { formatDateTime, formatDuration } from '../shared/display-texts'
import { escapeHtml, translate } from '../shared/markup'

/**
 * Builds a block's HTML as strings and holds the selectors by which other modules find its parts.
 * `buildAudioBlock` puts the hidden record beside a single view, chosen by status; `playbackView`
 * also serves alone, when a finished recording's view is replaced in place. The class names tie
 * this markup to the click handlers and the playback code, so a change here has to be made there
 * too.
 */
export const BLOCK = '.plugin-audio'
/**
 * Each block's record has this same id, so look it up within a block.
 */
export const RECORD = '#data-hidden-div'
export const RECORDING_VIEW = '.status-recording'
export const PLAYBACK_VIEW = '.status-readyplay'
/**
 * The tag matters: the playing half shows the name in a `div` of the same class.
 */
export const NAME_HEADING = 'h1.audio-ready__name'
const UNTITLED = '无标题录音'

/**
 * Only written into the heading's attribute; `playbackView` doesn't shorten a longer name.
 */
const NAME_LIMIT = 10

export interface AudioData {
  guid: string
  filename: string
  name?: string
  metaid?: string
  type?: string
  rinfo?: string
  /** Both in milliseconds. */
  createdate?: string
  duration?: string
  index?: number
}

export type AudioStatus = 'recording' | 'copying' | 'stored' | 'missing'

/**
 * Appended directly to `plugin-audio`, hence the leading spaces.
 */
const STATE_CLASSES = { recording: '', copying: ' prehide', stored: ' prehide', missing: ' load-error' }

/**
 * The action, not the icon, selects the handler: `plugin-audio-btn__stop` pauses a recording,
 * `plugin-audio-btn__audio-pause` a player.
 */
const button = (icon: string, action: string, label: string) =>
  tag('div', { class: `icon-${icon} plugin-audio-btn__${action}`, role: 'button', 'aria-label': translate(label) })

/**
 * Playback swaps this and `resumeButton` for each other through `outerHTML`, so each must stay a
 * single element.
 */
export const pauseButton = () => button('pause', 'audio-pause', '暂停')
export const resumeButton = () => button('play', 'audio-play', '播放')

/**
 * Pausing changes only the wrapper's class from `recording` to `paused`; the three buttons stay in
 * the markup.
 */
const recordingView = () =>
  div(
    'audio__wrapper status-recording recording',
    div('recording-status'),
    div('recording-time', formatDuration(0, 's', true)),
    button('pause', 'stop', '暂停'),
    button('continue', 'continue', '继续'),
    button('check', 'end', '完成'),
  )

/** `length` is the duration as it is shown. */
export function playbackView(name: string, createdate: number, length: string): string {
  const heading = {
    class: 'audio-ready__name readonly',
    'data-qnote-preventdelete': 'true',
    'data-qnote-wordlimit': NAME_LIMIT,
  }
  // A record without a date arrives as NaN or 0, and both give an empty text.
  const date = createdate ? formatDateTime(createdate, 'yyyy-MM-dd hh:mm:ss') : ''
  // The value is a percentage of the duration: 25 in a 200 s recording seeks to 50 s.
  const slider = {
    type: 'range',
    contenteditable: 'true',
    step: 0.1,
    min: 0,
    max: 100,
    value: 0,
    'aria-label': translate('播放进度'),
  }
  // Both halves are built at once, and playback only switches the wrapper between `ordinary` and
  // `playing`.
  return div(
    'audio__wrapper status-readyplay ordinary',
    div('audio-icon'),
    div(
      'audio-status-ordinary',
      div('audio-left-section', tag('h1', heading, escapeHtml(name)), shownText('h2', date, 'audio-ready__date')),
      tag('h2', { class: 'audio-ready__duration float-right' }, length),
      button('play', 'play', '播放'),
    ),
    div(
      'audio-status-playing',
      div('audio-ready__name', escapeHtml(name)),
      div('audio-ready__duration duration-float-right duration-currenttime', formatDuration(0)),
      pauseButton(),
      div('progress', tag('input', slider)),
    ),
  )
}

export const newAudioId = (editor: Editor) => editor.dom.uniqueId('plugin-audio-')

export function buildAudioBlock(id: string, data: AudioData, status: AudioStatus): string {
  // An empty name gets the default too, which `??` would not do.
  const name = data.name || UNTITLED
  // `data-file-done` is 1 for `missing` as well as `stored`, so it doesn't prove that there is a
  // file.
  const record = tag('div', {
    class: 'hidden',
    id: RECORD.slice(1),
    'data-name': name,
    'data-filename': data.filename,
    'data-guid': data.guid,
    'data-metaid': data.metaid ?? '',
    'data-file-uid': id,
    'data-file-done': status === 'stored' || status === 'missing' ? '1' : '0',
    'data-createdate': data.createdate ?? '',
    'data-duration': data.duration ?? '',
    'data-index': data.index ?? '',
    'data-type': data.type ?? '',
    'data-qnote-rinfo': data.rinfo ?? '',
  })
  const length = formatDuration(Number(data.duration) || 0, 'ms')
  // `data-plugin-id` is what leads from a clicked button back to its recording.
  return tag(
    'div',
    {
      class: `plugin-audio${STATE_CLASSES[status]}`,
      ...blockAttributes('qnote-audio'),
      'data-forbidden-tool': 'All',
      'data-plugin-id': id,
    },
    tag('div', { class: 'hidden', 'data-qnote-key': 'media' }, record),
    status === 'recording' ? recordingView() : playbackView(name, Number(data.createdate), length),
    stateRows('plugin-audio', '录音正在加载'),
  )
}
