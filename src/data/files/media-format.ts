/**
 * Finds out by a file's first bytes what it is. A server or an address may call a program a picture, and the system would
 * run it under the extension that they name.
 */
export type MediaKind = 'image' | 'video' | 'audio'

const HEAD_BYTES = 4096

/**
 * How a file begins, one character to a byte ("·" for a control character), and its extension as each of the kinds that
 * it can be.
 */
const FORMATS: [start: RegExp, extensions: Partial<Record<MediaKind, string>>][] = [
  [/^·PNG/, { image: 'png' }],
  [/^\xFF\xD8\xFF/, { image: 'jpg' }],
  [/^GIF8/, { image: 'gif' }],
  [/^RIFF.{4}WEBP/s, { image: 'webp' }],
  [/^BM.{4}·{4}/s, { image: 'bmp' }],
  [/^.{4}ftypavi[fs]/s, { image: 'avif' }],
  [/^·{4}.·/s, { image: 'ico' }],
  [/^(?:\xEF\xBB\xBF)?\s*<(?:svg|(?:\?xml|!--|!DOCTYPE svg).*<svg)[\s>]/is, { image: 'svg' }],

  [/^.{4}ftyp3g/s, { video: '3gp', audio: 'm4a' }],
  [/^.{4}(?:ftypqt|moov|mdat|wide)/s, { video: 'mov', audio: 'm4a' }],
  [/^.{4}ftyp(?!avi|hei|hev|mif|msf)/s, { video: 'mp4', audio: 'm4a' }],
  [/^·E\xDF\xA3.{0,60}webm/s, { video: 'webm' }],
  [/^·E\xDF\xA3/, { video: 'mkv' }],
  [/^RIFF.{4}AVI /s, { video: 'avi' }],
  [/^0&\xB2u·f\xCF·/, { video: 'wmv', audio: 'wma' }],
  [/^FLV·/, { video: 'flv' }],
  [/^\.RMF/, { video: 'rmvb' }],
  [/^G.{187}G.{187}G/s, { video: 'ts' }],

  [/^\xFF[\xF0\xF1\xF8\xF9]/, { audio: 'aac' }],
  [/^(?:ID3|\xFF[\xE2-\xE7\xF2-\xF7\xFA-\xFD])/, { audio: 'mp3' }],
  [/^RIFF.{4}WAVE/s, { audio: 'wav' }],
  [/^fLaC/, { audio: 'flac' }],
  [/^OggS/, { audio: 'ogg' }],
  [/^#!AMR-WB/, { audio: 'awb' }],
  [/^#!AMR/, { audio: 'amr' }],
  [/^MThd/, { audio: 'mid' }],
  [/^MAC /, { audio: 'ape' }],
  [/^DSD /, { audio: 'dsf' }],
]

/** The extension; undefined when the file isn't of this kind. */
export async function mediaExtension(file: Blob, kind: MediaKind): Promise<string | undefined> {
  const bytes = new Uint8Array(await file.slice(0, HEAD_BYTES).arrayBuffer())
  const head = String.fromCharCode(...bytes).replace(/(?!\s)\p{Cc}/gu, '·')
  return FORMATS.find(([start, extensions]) => extensions[kind] && start.test(head))?.[1][kind]
}
