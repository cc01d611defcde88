/** Tells the mirroring program when it is started for the first time since this program was updated. */
import { isMac } from '@/platform/main/facts'
import { cameByUpdate } from '../common/own-update'
import { Storage } from '../common/storage'

/** The launcher stores a value once it has handed this over. */
export function isv3flagFn(): boolean {
  const isTold = Storage.getItem('isv3flagFn')?.value !== undefined
  return !isTold && cameByUpdate(isMac())
}
