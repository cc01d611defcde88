/** The attachments of notes. */
import type { SqliteDatabase } from '@/data/main/sqlite-database'
import { TaskQueue } from '@/data/main/task-queue'
import { BINNED, ERASED, LIVE, type Resource, type ResourceChanges, type ResourceKind } from '../../common/records'
import { failAs, LIST, omit, pick, printFailure, trace, type Methods } from './methods'

/** The sync service's state of a removed resource. It must go when the resource is put back. */
const REMOVAL_STATUS = 10
const MARK = `UPDATE Resource SET deleted = ?, dirty = 1, updateTime = ? WHERE guid IN ${LIST}`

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
    await this.transaction(() => this.run(MARK, [ERASED, Date.now(), guids]))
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
    await database.run(MARK, [BINNED, Date.now(), toRemoveResources])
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
