/** Documents that are laid out but never shown, for printing or for reading their layout. Their scripts don't run. */
import type { Bounds } from './windows'

export interface OffscreenDocument {
  /** Runs the function in the document. It is sent as source code, so it can't use anything outside itself. */
  read<T>(question: () => T): Promise<T>
  /** The bytes of a picture that the document shows, by its address. */
  resource(url: string): Promise<Buffer>
  /** What the document shows in this place, as a PNG. */
  picture(area: Bounds): Promise<Buffer>
  printToPdf(options: { landscape: boolean }): Promise<Buffer>
  close(): Promise<void>
}

/** Resolves when the document has all its pictures, or has waited long enough for them. */
export async function openDocument(html: string): Promise<OffscreenDocument> {
  const { layOut } = await import('./chromium/offscreen-document')
  return layOut(html)
}
