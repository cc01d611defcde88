/** The bytes of a picture in a note, for the clipboard and for export. */
import { readableAddress } from '@/platform/common/local-address'

export async function loadXHR(address: string): Promise<Blob> {
  const reply = await fetch(readableAddress(address)).catch((cause: unknown) => {
    throw new Error('Network error.', { cause })
  })
  if (reply.status !== 200) throw new Error(`Loading error:${reply.statusText}`)
  return reply.blob()
}

/** One transparent pixel. */
export const BLANK_PICTURE =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAAC0lEQVR42mNgAAIAAAUAAen63NgAAAAASUVORK5CYII='
