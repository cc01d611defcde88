/** Keeps in the store whether the account's cloud space is full or nearly so. */
import { useCommonStore } from './common-store'
import { hasAccount } from './logged-in'

/** In bytes. */
export interface SpaceDetail {
  usedSize: number
  totalSize: number
}

type AskForDetail = (question: { version: 'v1' }) => Promise<SpaceDetail | undefined>

const MIB = 1024 * 1024
const COUNTS_AS_FULL = 5 * MIB
const IS_SCARCE = 500 * MIB

/** The caller passes the album API's question, since the album stands above this folder. */
export async function listenerMsgCheckSpace(getPcSpaceModuleDetail: AskForDetail) {
  const space = hasAccount() ? getSpaceStatus(await getPcSpaceModuleDetail({ version: 'v1' })) : null
  if (space === 'SPACE_FULL' || space === 'SPACE_NOT_ENOUGH') {
    useCommonStore().SET_SPACE_STATUS({ status: true, data: space })
  } else forgetSpace()
}

export function forgetSpace() {
  useCommonStore().SET_SPACE_STATUS({ status: false, data: '' })
}

/** Null when the space detail can't be read. */
export function getSpaceStatus(detail: SpaceDetail | undefined) {
  if (!detail) return null
  const free = detail.totalSize - detail.usedSize
  if (free <= COUNTS_AS_FULL) return 'SPACE_FULL'
  return free <= IS_SCARCE ? 'SPACE_NOT_ENOUGH' : 'SPACE_ENOUGH'
}
