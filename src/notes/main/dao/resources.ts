/** The attachments of notes. */
import type { SqliteDatabase } from '@/data/main/sqlite-database'
import { TaskQueue } from '@/data/main/task-queue'
import { isNamedIn } from '../../common/named-files'
import { obstacleTo } from '../../common/obstacles'
import { BINNED, ERASED, LIVE } from '../../common/records'
import type { Note, NoteRow, Resource, ResourceChanges, ResourceKind } from '../../common/records'
import { failAs, LIST, omit, pick, printFailure, trace, type Methods } from './methods'

/** The sync service's state of a removed resource. It must go when the resource is put back. */
const REMOVAL_STATUS = 10
const MARK = `UPDATE Resource SET deleted = ?, dirty = 1, updateTime = ? WHERE guid IN ${LIST}`

type Text = Note['content']

const updates = new TaskQueue()

export const resourceReads = {
  note_findResources(guids) {
    return this.allWithParams<Resource>(`SELECT * FROM Resource WHERE guid IN ${LIST}`, [guids])
      .catch(printFailure('error'))
      .catch(failAs('findResources failed'))
  },

  async note_getNoteResType({ list }) {
    if (!list) return {}
    // Beside `min`, SQLite takes the other columns from the row that has the minimum.
    const rows = await this.allWithParams<ResourceKind & { noteGuid: string }>(
      `SELECT noteGuid, mime, category, min(sort) AS sort FROM Resource
       WHERE deleted = ${LIVE} AND noteGuid IN ${LIST} GROUP BY mime, noteGuid ORDER BY sort`,
      [list],
    ).catch(failAs('findResources failed'))
    const kinds = new Map<string, ResourceKind[]>()
    for (const { noteGuid, ...kind } of rows) kinds.set(noteGuid, [...(kinds.get(noteGuid) ?? []), kind])
    return Object.fromEntries(kinds)
  },
} satisfies Methods

export const resourceWrites = {
  note_updateResources(changes) {
    return updates.add(() => this.transaction(() => doUpdateResource(this, changes)))
  },

  async note_deleteResourcesDao(guids) {
    await this.transaction(() => removeResources(this, ERASED, guids))
  },
} satisfies Methods

async function doUpdateResource(database: SqliteDatabase, changes: ResourceChanges) {
  const { newResources = [], updateResources, toRemoveResources } = changes
  trace('doUpdateResource %j', changes)
  for (const resource of newResources) await addResource(database, resource)
  if (updateResources) {
    trace('更新附件 %j', updateResources)
    for (const resource of updateResources) {
      const row = { ...pick(resource, ['guid', 'deleted', 'sort']), dirty: 1, updateTime: Date.now() }
      await database.update('Resource', row, 'guid')
    }
  }
  if (toRemoveResources) {
    trace('删除附件 %j', toRemoveResources)
    await removeResources(database, BINNED, toRemoveResources)
  }
}

/**
 * One that its note's text names lives on: another device has edited the paragraph that the user has deleted. So does one
 * whose note has a newer text that isn't on this computer yet, or that this program can't read.
 */
async function removeResources(database: SqliteDatabase, deleted: number, guids: string[]) {
  const resources = await database.allWithParams<Resource>(`SELECT * FROM Resource WHERE guid IN ${LIST}`, [guids])
  const notes = await database.allWithParams<Pick<NoteRow, 'guid' | 'contentNote' | 'ex1' | 'syncProtocolVersion'>>(
    `SELECT guid, contentNote, ex1, syncProtocolVersion FROM Note WHERE guid IN ${LIST}`,
    [[...new Set(resources.map(({ noteGuid }) => noteGuid))]],
  )
  const noteOf = ({ noteGuid }: Resource) => notes.find(({ guid }) => guid === noteGuid)
  const named = notes.flatMap(({ guid, contentNote }) =>
    resources.filter(({ noteGuid }) => noteGuid === guid).filter(isNamedIn(contentNote)),
  )
  const isUnread = (resource: Resource) => ['missing', 'newer'].includes(obstacleTo(noteOf(resource), true) ?? '')
  const removed = resources.filter((resource) => !named.includes(resource) && !isUnread(resource))
  await database.run(MARK, [deleted, Date.now(), removed.map(({ guid }) => guid)])
  await putBack(database, named)
}

/** A file lives as long as its note's text names it. Call this in the transaction that replaces one text by another. */
export async function followText(database: SqliteDatabase, noteGuid: string, before: Text, after: Text) {
  const resources = await database.allWithParams<Resource>('SELECT * FROM Resource WHERE noteGuid = ?', [noteGuid])
  const named = resources.filter(isNamedIn(after))
  const dropped = resources.filter(isNamedIn(before)).filter((resource) => !named.includes(resource))
  const live = dropped.filter(({ deleted }) => deleted === LIVE)
  if (live.length) await database.run(MARK, [BINNED, Date.now(), live.map(({ guid }) => guid)])
  await putBack(database, named)
}

async function putBack(database: SqliteDatabase, resources: Resource[]) {
  for (const resource of resources) {
    if (resource.deleted !== LIVE) await addResource(database, { ...resource, deleted: LIVE, dirty: 1 })
  }
}

/** An attachment that an undo brings back has its row still, with the keys that the sync service gave it. */
async function addResource(database: SqliteDatabase, resource: Resource) {
  const stored = await database.find<Resource>('Resource', resource.guid, 'guid')
  if (!stored) return void (await database.insert('Resource', omit(resource, ['clientType', 'url'])))
  const wasRemoved = stored.deleted === BINNED && stored.localDataStatus === REMOVAL_STATUS
  const localDataStatus = wasRemoved ? 0 : stored.localDataStatus
  const row = { ...pick(resource, ['guid', 'dirty', 'deleted']), localDataStatus, updateTime: Date.now() }
  await database.update('Resource', row, 'guid')
}
