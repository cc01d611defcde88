/** Tells pictures, videos and other files apart. */
import { MediaType } from '../common/rows'

/** The first match wins. Some entries are the second half of a MIME type. */
const KINDS = {
  image: 'png jpg jpeg bmp gif tiff x-ms-bmp heic heif webp dng x-adobe-dng vnd.wap.wbmp',
  txt: 'txt',
  excel: 'xls xlsx',
  word: 'doc docx',
  pdf: 'pdf',
  ppt: 'ppt pptx',
  video: 'mp4 m2v mkv rmvb wmv avi flv mov m4v 3gpp x-flv x-shockwave-flash x-matroska x-ms-asf webm quicktime',
  radio: 'mp3 wav',
}

/** The whole name when it has no dot. */
const extensionOf = (name: string) => name.slice(name.lastIndexOf('.') + 1).toLowerCase()

export function getFileType(name: string): string {
  const extension = extensionOf(name)
  if (!extension) return ''
  return Object.entries(KINDS).find(([, extensions]) => extensions.split(' ').includes(extension))?.[0] ?? 'other'
}

export function getFileTypeToInt(mimeType: string): MediaType {
  if (mimeType === 'application/x-shockwave-flash' || mimeType.startsWith('video/')) return MediaType.VIDEO
  return mimeType.startsWith('image/') ? MediaType.IMAGE : MediaType.OTHER
}

/** The file's own type; where the system knows none, the one of its extension. */
export async function mimeTypeOf({ name, type }: { name: string; type?: string }): Promise<string> {
  const found = type || (await import('mime-types')).types[extensionOf(name)]
  if (!found) throw new Error(`The type of ${name} is unknown`)
  return found
}
