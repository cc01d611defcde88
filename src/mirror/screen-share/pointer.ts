/** Turns what the browser says of the pointer into what the phone needs. */

export interface Point {
  x: number
  y: number
}

/** The pointer's position in phone pixels. `propertion` is the number of phone pixels per pixel of the video element. */
export function getMousePos(video: HTMLVideoElement, event: MouseEvent, propertion: number): Point {
  // In a small window the element is drawn smaller than its attributes say.
  const box = video.getBoundingClientRect()
  const scale = (offset: number, size: number, drawn: number) => Math.round(offset * (size / drawn) * propertion) || 0
  return {
    x: scale(event.clientX - box.left, video.width, box.width),
    y: scale(event.clientY - box.top, video.height, box.height),
  }
}

export const getDragItems = (items: ArrayLike<DataTransferItem> = []) =>
  Array.from(items, ({ kind, type }) => ({ kind, mimetype: type }))
