/** The addresses under which a stored file and its thumbnail are shown. Both are empty for an unknown file. */
import { isWeb } from '@/base/common/build'
import { fixPCFilePath } from '@/base/program'
import { localAddress } from '@/platform/common/local-address'
import { cloudDiskApi } from './cloud-disk-api'
import { getFileInfoByIds } from './file-records'
import { cloudDomains } from './stored-files'
import { getOpenId, getStsToken } from './sts-token'

export interface Preview {
  origin: string
  thumb: string
}

/** The thumbnail's width and height. Only the cloud disk scales. */
const DEFAULT_STYLE = 'w50h50'

/**
 * On the web a given `domain` spares the look-up of the file's server; the desktop ignores it and
 * reads the file's record.
 */
export async function getPeviewUrl(metaId: string, domain?: string, style = DEFAULT_STYLE): Promise<Preview> {
  const previews = await (isWeb && domain ? signed([{ metaId, domain }], style) : getPeviewUrlBatch([metaId], style))
  // Picked by id, because the look-up may return no entry for this file; both addresses are then
  // empty strings.
  const { origin = '', thumb = '' } = previews.find(({ id }) => id === metaId) ?? {}
  return { origin, thumb }
}

/**
 * On the web the entries follow the look-up's reply, on the desktop the ids asked for. Match them
 * by `id`.
 */
export function getPeviewUrlBatch(metaIds: string[], style = DEFAULT_STYLE): Promise<(Preview & { id: string })[]> {
  return isWeb ? signed(cloudDomains(metaIds), style) : local(metaIds)
}

export async function getThumbPeviewUrl(metaId: string, style = DEFAULT_STYLE, domain?: string): Promise<string> {
  return (await getPeviewUrl(metaId, domain, style)).thumb
}

export async function getThumbPeviewUrlBatch(metaIds: string[], style = DEFAULT_STYLE): Promise<string[]> {
  return (await getPeviewUrlBatch(metaIds, style)).map(({ thumb }) => thumb)
}

type Places = ReturnType<typeof cloudDomains>

async function signed(wanted: Places | Awaited<Places>, style: string) {
  // `wanted` may be a ready list or a pending look-up, as `Promise.all` takes both. The three
  // requests run side by side, one token serves the whole batch, and a failure of any rejects it
  // all.
  const [places, openId, stsToken] = await Promise.all([wanted, getOpenId(), getStsToken()])
  return places.map((place) => ({
    origin: cloudDiskApi.preview({ ...place, stsToken }),
    thumb: cloudDiskApi.previewThumb({ ...place, stsToken, openId, style }),
    id: place.metaId,
  }))
}

async function local(metaIds: string[]) {
  // Keyed by id, so the records may come in any order, and an id asked for twice gets two entries.
  const records = new Map((await getFileInfoByIds(metaIds)).map((record) => [record.guid, record]))
  return metaIds.map((id) => {
    const record = records.get(id)
    // Only an unknown id gives an empty string here; a record that lacks a path still goes through
    // `localAddress`.
    const address = (path?: string) => (record ? localAddress(fixPCFilePath(path ?? '')) : '')
    return { origin: address(record?.path), thumb: address(record?.thumbPath), id }
  })
}
