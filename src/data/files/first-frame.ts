/** Waits until a loaded video can be drawn: its data can be there a moment before its first frame, and it is black then. */
import { sleep } from '@/base/common/sleep'

/** A hidden window presents no frames, and a file with only sound has none. */
const FIRST_FRAME_MS = 500

/** Called before the video loads. What it returns is called afterwards, and does the waiting. */
export function expectFirstFrame(video: HTMLVideoElement): () => Promise<unknown> {
  const presented = new Promise((resolve) => video.requestVideoFrameCallback(resolve))
  return () => Promise.race([presented, sleep(FIRST_FRAME_MS)])
}
