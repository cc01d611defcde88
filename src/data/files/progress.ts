/** How far a transfer has come, and how fast it goes. */

export interface TransferEvent {
  lengthComputable: boolean
  loaded: number
  total: number
  /** In milliseconds since the epoch. */
  timeStamp: number
}

export type OnTransfer = (event: TransferEvent) => void

export const transferEvent = ({ loaded, total = 0 }: { loaded: number; total?: number }): TransferEvent => ({
  lengthComputable: total > 0,
  loaded,
  total,
  timeStamp: Date.now(),
})

export interface TransferState {
  /** In whole percent. */
  progress: number
  /** In bytes per second. */
  speed: number
  speedFormat: string
  loadedSize: number
  /** The bytes and the time at the previous event. */
  oldloadedSize: number
  oldTime: number
}

export const newTransferState = (): TransferState => ({
  progress: 0,
  speed: 0,
  speedFormat: '',
  loadedSize: 0,
  oldloadedSize: 0,
  oldTime: Date.now(),
})

export function setLoaded(state: TransferState, loaded: number, total: number) {
  state.loadedSize = loaded
  state.progress = Math.min(100, Math.round((loaded / total) * 100))
}

/** The bytes and milliseconds since the previous event; this one becomes the previous. */
export function takeStep(state: TransferState, now: number) {
  const step = { bytes: Math.max(0, state.loadedSize - state.oldloadedSize), ms: now - state.oldTime }
  state.oldloadedSize = state.loadedSize
  state.oldTime = now
  return step
}

const KB = 1024

export function setSpeed(state: TransferState, speed: number) {
  const [divisor, unit] = speed > KB * KB ? [KB * KB, 'MB/s'] : speed > KB ? [KB, 'KB/s'] : [1, 'b/s']
  state.speed = speed
  state.speedFormat = (speed / divisor).toFixed(1) + unit
}
