/** How full the account's cloud space is. */
export type CloudSpace = 'SPACE_FULL' | 'SPACE_NOT_ENOUGH' | 'SPACE_ENOUGH'

/** In bytes. */
export interface SpaceDetail {
  usedSize: number
  totalSize: number
}

const MIB = 1024 * 1024
const COUNTS_AS_FULL = 5 * MIB
const IS_SCARCE = 500 * MIB

/** The album's cloud API stands above this folder and is handed in. Without a detail there is no answer. */
export async function getSpaceStatus(
  getPcSpaceModuleDetail: (question: { version: 'v1' }) => Promise<SpaceDetail | undefined>,
): Promise<CloudSpace | null> {
  const detail = await getPcSpaceModuleDetail({ version: 'v1' })
  if (!detail) return null
  const free = detail.totalSize - detail.usedSize
  if (free <= COUNTS_AS_FULL) return 'SPACE_FULL'
  return free <= IS_SCARCE ? 'SPACE_NOT_ENOUGH' : 'SPACE_ENOUGH'
}
