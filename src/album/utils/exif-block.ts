/** Finds the EXIF data of pictures whose format the EXIF reader doesn't know: WebP, and HEIC in some of its layouts. */

const HEIC = /^.{4}ftyp(hei|hev|mif1|msf1)/s
const WEBP = /^RIFF.{4}WEBP/s
const FORMAT_BYTES = 12
/** The data is a small TIFF file, behind its name and length in WebP, and behind a distance or its name in HEIC. */
const EXIF_START = /(?:II\*\0|MM\0\*)(?<=(?:EXIF.{4}|\0{4}|Exif\0\0).{4})/s

/** One character to a byte. */
const textOf = (bytes: BufferSource) => new TextDecoder('latin1').decode(bytes)

export async function isHeic(picture: Blob): Promise<boolean> {
  return HEIC.test(textOf(await picture.slice(0, FORMAT_BYTES).arrayBuffer()))
}

export function exifBlockOf(picture: ArrayBuffer): ArrayBuffer | undefined {
  const text = textOf(picture)
  const start = HEIC.test(text) || WEBP.test(text) ? text.search(EXIF_START) : -1
  return start < 0 ? undefined : picture.slice(start)
}
