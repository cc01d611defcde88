/** Makes resource records of the editor's attachments, and finds what a save has added, removed or moved. */
import { localData } from '../cache/local-data'
import type { ResourceUpdate } from '../cache/local-data-common'
import { LIVE, type Note, type Resource } from '../common/records'
import { byGuid, guidsOf, without } from '../list-helpers'

/** An attachment as the editor finds it in the document. */
export interface Attachment {
  guid?: string
  /** Such as "table", "audio" or "image". */
  type?: string
  filename?: string
  category?: number
}

/** The stored file behind an attachment. */
export interface FileSource {
  guid: string
  metaId?: string
  domain?: string
  fileSize?: number
  fileName?: string
}

export interface AttachmentInfo {
  /** In document order. */
  attachArray?: Attachment[]
  /** By attachment guid. */
  metaSourceMap?: Record<string, FileSource | undefined>
  /** The resources that the note had when it was opened, or has got since. */
  earlier?: Resource[]
}

const TABLE = 'table'
const FILE_TYPE = 1
const TABLE_TYPE = 2

const extensionOf = (name = '') => (name.includes('.') ? name.split('.').at(-1)! : '')

/** A block that is still being inserted has no guid, or the text "undefined". */
const identified = (attachments: Attachment[] = []) =>
  attachments.filter((each): each is Attachment & { guid: string } => Boolean(each.guid) && each.guid !== 'undefined')

export function createResource(note: Note, attachment: Attachment, source: FileSource, position = 0): Resource {
  const { guid } = source
  const { type, filename, category } = attachment
  const common = { guid, noteGuid: note.guid, dirty: 1, deleted: LIVE, sort: position, category }
  const now = Date.now()
  if (type === TABLE) {
    const table = { mime: TABLE, resourceKey: guid, domainAddr: TABLE, fileID: TABLE, resourceSize: 0 }
    return { ...common, ...table, name: filename, resType: TABLE_TYPE, createTime: now, updateTime: now }
  }
  const mime = type === 'audio' && !source.fileName?.includes('.') ? 'mp3' : extensionOf(source.fileName)
  return {
    ...common,
    name: mime === 'mp3' && !extensionOf(filename) ? `${filename}.mp3` : filename,
    mime,
    resourceKey: source.metaId,
    domainAddr: source.domain,
    fileID: source.metaId,
    resourceSize: source.fileSize,
    resType: FILE_TYPE,
    // Resources that are made together keep their order when sorted by time.
    createTime: now + position,
    updateTime: now + position,
  }
}

/** Compares the note's resources with the editor's attachments. One whose file isn't known yet is passed over. */
export function getUpdateResource(note: Note, { attachArray, metaSourceMap = {}, earlier }: AttachmentInfo) {
  const known = byGuid(note.resources)
  const kept = new Map<string, Resource>()
  const newResources: Resource[] = []
  for (const [position, attachment] of identified(attachArray).entries()) {
    const { guid } = attachment
    if (kept.has(guid)) continue
    const source = attachment.type === TABLE ? { guid } : metaSourceMap?.[guid]
    const resource =
      known.get(guid) ?? putBack(guid, earlier) ?? (source && createResource(note, attachment, source, position))
    if (!resource) continue
    kept.set(guid, resource)
    if (!known.has(guid)) newResources.push(resource)
  }
  const toRemoveResources = guidsOf(without(note.resources ?? [], kept.keys()))
  return { newResources, newAllResources: [...kept.values()], toRemoveResources }
}

/** An attachment that an undo brings back. The cloud may have its removal already, so this is a change like any other. */
function putBack(guid: string, earlier: Resource[] = []): Resource | undefined {
  const resource = [...localData.resources, ...earlier].find((each) => each.guid === guid)
  return resource && Object.assign(resource, { deleted: LIVE, dirty: 1 })
}

export function iSSourceArrayOrderEqual(resources?: Resource[], attachments?: Attachment[]): boolean {
  if (!Array.isArray(resources) || !Array.isArray(attachments)) return false
  const wanted = identified(attachments)
  return wanted.length === resources.length && wanted.every(({ guid }, at) => resources[at]!.guid === guid)
}

/** Numbers the resources, in place, by their attachments' positions. */
export function orderSourceArray(resources: Resource[], attachments?: Attachment[]) {
  const known = byGuid(resources)
  const changed = new Set<Resource>()
  for (const [sort, { guid }] of identified(Array.isArray(attachments) ? attachments : []).entries()) {
    const resource = known.get(guid)
    if (resource && resource.sort !== sort) changed.add(Object.assign(resource, { sort, dirty: 1 }))
  }
  return { newAllArr: resources, sortChangeArr: [...changed] }
}

export const updateResourcesToLocalData = (update: ResourceUpdate) => localData.updateResources(update)
