/** Documents that are laid out and never shown: to be printed, or read the way they look. Their scripts don't run. */
import type { Bounds } from './windows'

export interface OffscreenDocument {
  /** What the function answers in the document. It travels there as text, so it may use nothing from outside itself. */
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
