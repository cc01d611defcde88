/** Which files a note takes, and what they are called in it. */
import { formatDateTime } from './display-texts'

export const IMAGE_EXTENSIONS = 'gif jpeg jpg png bmp webp'.split(' ')
export const VIDEO_EXTENSIONS = 'mp4 3gp 3gpp mov k3g acc avi wmv ts mkv flv webm f4v rmvb'.split(' ')
export const AUDIO_EXTENSIONS = [
  ...'mp3 flac ape wav m4a mid aac ogg opus qcq mmf gsm dff pmd smf'.split(' '),
  ...'xmf mp2 mp1 wma dsf mpga awb midi dsd amr vms sns svs cue vts'.split(' '),
]
/** @public */
export const DOCUMENT_EXTENSIONS = [
  ...'pdf docx doc dot wps dotx docm dotm rtf xls xlsx csv et ett'.split(' '),
  ...'xlt xltx xlsm ppt pptx pot potx pps ppsx dps dpt pptm potm ppsm'.split(' '),
]

const afterLastDot = (name: string) => name.slice(name.lastIndexOf('.') + 1)
/** As it is written; empty for a name without a dot. */
export const extensionOf = (name: string) => (name.includes('.') ? afterLastDot(name) : '')
const hasExtension = (extensions: string[]) => (name: string) =>
  name.includes('.') && extensions.includes(afterLastDot(name).toLowerCase())

export const isImageFile = hasExtension(IMAGE_EXTENSIONS)
export const isVideoFile = hasExtension(VIDEO_EXTENSIONS)
export const isAudioFile = hasExtension(AUDIO_EXTENSIONS)
export const isDocumentFile = hasExtension(DOCUMENT_EXTENSIONS)

/** TUYA is a doodle, RECD a recording. */
export type ResourceType = 'IMG' | 'TUYA' | 'VIDEO' | 'AUDIO' | 'DOC' | 'RECD' | 'TABLE'

/** Such as IMG_20240125_15450705_guid(g).jpg. The phone reads these names too. */
export function makeResourceFileName(type: ResourceType, guid: string, fileName = ''): string {
  const now = new Date()
  const time = formatDateTime(now, 'yyyyMMdd_hhmmss') + String(now.getMilliseconds()).padStart(2, '0')
  const name = type === 'TUYA' ? `IMG_${time}_guid(${guid})_tuya` : `${type}_${time}_guid(${guid})`
  return fileName ? `${name}.${afterLastDot(fileName)}` : name
}

export const doodleDataFileName = (name: string) => `${name.replace(/\.[^.]*$/, '')}_sd.gft`

/** NaN for a name of another form. */
export function timeFromResourceFileName(name: string): number {
  const [, year, month, day, hours, minutes, seconds] = /^[^_]*_(\d{4})(\d\d)(\d\d)_(\d\d)(\d\d)(\d\d)/.exec(name) ?? []
  return new Date(`${year}-${month}-${day}T${hours}:${minutes}:${seconds}`).getTime()
}

/** A character beyond Latin-1 is twice as wide. */
export const textWidth = (text: string) => text.length + (text.match(/[\u0100-\uFFFF]/g)?.length ?? 0)

/** The longest start of the text that is no wider, in whole characters. */
export function cutToWidth(text: string, maxWidth: number): string {
  let kept = ''
  let width = 0
  for (const character of text) {
    width += textWidth(character)
    if (width > maxWidth) break
    kept += character
  }
  return kept
}

const LONG_NAME_WIDTH = 100

export function shortenFileName(name: string, maxUnits: number): string {
  const [base = '', extension] = name.split('.')
  if (!base) return ''
  return textWidth(base) < LONG_NAME_WIDTH ? name : `${cutToWidth(base, maxUnits)}.${extension}`
}
