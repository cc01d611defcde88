/** Keeps in the store whether the account's cloud space is full or nearly so. */
import { isLogin } from '@/base/common/user'
import { useCommonStore } from './common-store'

/** In bytes. */
export interface SpaceDetail {
  usedSize: number
  totalSize: number
}

type AskForDetail = (question: { version: 'v1' }) => Promise<SpaceDetail | undefined>

const MIB = 1024 * 1024
const COUNTS_AS_FULL = 5 * MIB
const IS_SCARCE = 500 * MIB

let getPcSpaceModuleDetail: AskForDetail = async () => undefined

/** The album's cloud API stands above this folder and is handed in. */
export function useSpaceDetail(ask: AskForDetail) {
  getPcSpaceModuleDetail = ask
}

export async function listenerMsgCheckSpace() {
  const space = isLogin() ? await getSpaceStatus() : null
  if (space === 'SPACE_FULL' || space === 'SPACE_NOT_ENOUGH') {
    useCommonStore().SET_SPACE_STATUS({ status: true, data: space })
  } else forgetSpace()
}

export function forgetSpace() {
  useCommonStore().SET_SPACE_STATUS({ status: false, data: '' })
}

/** Undefined when the space detail can't be read. */
async function getSpaceStatus() {
  const detail = await getPcSpaceModuleDetail({ version: 'v1' })
  if (!detail) return null
  const free = detail.totalSize - detail.usedSize
  if (free <= COUNTS_AS_FULL) return 'SPACE_FULL'
  return free <= IS_SCARCE ? 'SPACE_NOT_ENOUGH' : 'SPACE_ENOUGH'
}
