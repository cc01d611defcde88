/** Gives resources what the list shows of them: their kind of file as `clientType`, and a thumbnail as `url`. */
import { isWeb } from '@/base/common/build'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { formatType } from '@/data/files/common/file-types'
import { getPeviewUrl, getPeviewUrlBatch } from '@/data/files/preview-addresses'
import type { Resource } from '../common/records'

const STYLE = 'w108h108'
const PICTURED_KINDS = ['video', 'image', 'hdwpic']

const fileIdOf = (resource: Resource) => (isWeb ? resource.resourceKey : resource.fileID) ?? ''

/**
 * Changes the records themselves, `clientType` before anything is awaited. Never rejects. In the web build the cloud disk
 * has to be asked, which may fail or take long: the notes don't wait for it, and the thumbnails follow.
 */
export async function formatResource(resources: Resource[]): Promise<Resource[]> {
  const pictured = resources.filter(classify)
  // The cloud disk's address of a file with a known domain can be made without asking.
  const isPlaced = (resource: Resource) => isWeb && Boolean(resource.domainAddr)
  const batch = pictured.filter((resource) => !isPlaced(resource))
  const thumbnails = Promise.all([
    ...pictured.filter(isPlaced).map(formatSingleResource),
    batch.length && formatBatch(batch),
  ]).catch((error: unknown) => commonLog(`Thumbnails of notes are missing: ${errorText(error)}`, 'error'))
  if (!isWeb) await thumbnails
  return resources
}

export async function formatSingleResource(resource: Resource): Promise<Resource> {
  const domain = (isWeb && resource.domainAddr) || undefined
  if (classify(resource)) resource.url = (await getPeviewUrl(fileIdOf(resource), domain, STYLE)).thumb
  return resource
}

async function formatBatch(resources: Resource[]) {
  const previews = await getPeviewUrlBatch(resources.map(fileIdOf), STYLE)
  const thumbnails = new Map(previews.map(({ id, thumb }) => [id, thumb]))
  for (const resource of resources) resource.url = thumbnails.get(fileIdOf(resource))
}

/** Sets `clientType`, and tells whether that kind has thumbnails. */
function classify(resource: Resource): boolean {
  resource.clientType = formatType(resource.mime)
  return PICTURED_KINDS.includes(resource.clientType)
}
