/** The note cache of the desktop build: every change is also written to the notes database. */
import { commonLog } from '@/base/common/log'
import { noteApi } from '../api/note-api'
import { LIVE, type Note, type NoteText, type Resource, type Tag } from '../common/records'
import { excludeNilProp, guidsOf } from '../list-helpers'
import { LocalDataCommon, MAX_TAGS, type ResourceUpdate } from './local-data-common'
import { keepLoadedXml } from './merged-text'
import { writtenFields, type NoteField } from './pure-note'
import { unsavedEdits } from './unsaved-edits'

/**
 * Each change goes into the cache at once, while its database write mostly goes through
 * `unsavedEdits`, which keeps a failed write and tries it again. Awaiting such a save therefore
 * doesn't prove that the row was written. The calls that go straight to `noteApi` have no such
 * retry.
 */
export class LocalDataPC extends LocalDataCommon {
  async addNewNote(note: Note, skipCache = false) {
    if (!skipCache) this.notes.push(note)
    commonLog(`[笔记] 创建笔记 guid: ${note.guid};`)
    // The copy keeps later changes of the cached note out of the record that waits to be inserted.
    const { tags: _tags, ...record } = note
    // A note that isn't listed can't be typed into, and its caller hears of the failure.
    await (skipCache ? noteApi.insertNote(record) : unsavedEdits.saveNote(record, { isNew: true }))
  }

  /**
   * `before` has to be a copy made on entry, because `change` alters the cached note in place and
   * would otherwise replace the old text with the new one.
   */
  async updateNote(note: Note, changed: NoteField[], before: NoteText = { ...this.findNote(note.guid) }) {
    // This must come before `saveNote`, after which the edit made here would itself count as one
    // that waits.
    if (!this.unsavedEdit(note.guid)) keepLoadedXml(note.guid)
    await unsavedEdits.saveNote(this.change(note, changed), { before })
  }

  async updateNotes(notes: Note[], changed: NoteField[]) {
    // All notes are queued before the first write starts, so one attempt takes them together.
    await Promise.all(notes.map((note) => unsavedEdits.saveNote(this.change(note, changed))))
  }

  unsavedEdit(guid: string) {
    const edit = unsavedEdits.of(guid)
    // A waiting change of other fields, such as the title, doesn't count, but a text cleared to an
    // empty string does.
    return edit?.content === undefined ? undefined : edit
  }

  forgetEdit(guid: string) {
    unsavedEdits.forget(guid)
  }

  override addTag(tag: Tag) {
    super.addTag(tag)
    const record = { ...tag }
    void unsavedEdits.saveInTurn([tag.guid], () => noteApi.insertTag(record))
  }

  async checkTagsIsOverlimit(noteGuid: string, exceptTagGuid?: string) {
    const tags = (await noteApi.findNoteTags(noteGuid)) ?? []
    // The limit itself counts as over: with exactly `MAX_TAGS` tags the result is true, unless
    // `exceptTagGuid` is one of them.
    return tags.filter(({ guid }) => guid !== exceptTagGuid).length >= MAX_TAGS
  }

  override async updateTag(tagGuid: string, change: Pick<Tag, 'name'>) {
    await super.updateTag(tagGuid, change)
    const tag = this.findTag(tagGuid)
    if (tag) await unsavedEdits.saveInTurn([tagGuid], () => noteApi.updateTag(tag))
  }

  override async updateTagsStatus(tags: Tag[]) {
    await super.updateTagsStatus(tags)
    // Built outside the callback, so that a retry writes the same `updateTime`.
    const changes = tags.map(({ guid }) => ({ guid, deleted: LIVE, updateTime: Date.now() }))
    await unsavedEdits.saveInTurn(guidsOf(tags), () => noteApi.updateTags(changes))
  }

  override deleteTag(tagGuid: string) {
    super.deleteTag(tagGuid)
    // Waits for a queued insert of the same tag, which could otherwise bring the tag back when
    // retried.
    void unsavedEdits.saveInTurn([tagGuid], () => noteApi.deleteTag(tagGuid))
  }

  override async updateResources(update: ResourceUpdate) {
    if (!update.pureDao) void super.updateResources(update)
    const changes = {
      newResources: (update.newResources ?? []).map(storedResource),
      // Only their order has changed. One that was removed elsewhere meanwhile stays so.
      updateResources: (update.updateResources ?? []).map(({ guid, noteGuid, sort }) => ({ guid, noteGuid, sort })),
      toRemoveResources: update.toRemoveResources ?? [],
    }
    const write = () => noteApi.updateResources(changes)
    // Removed files are named too, so a removal can't overtake a waiting insert of the same file.
    const guids = [...guidsOf([...changes.newResources, ...changes.updateResources]), ...changes.toRemoveResources]
    // With `pureDao` the write skips both cache and queue, and a failure goes to the caller.
    await (update.pureDao ? write() : unsavedEdits.saveInTurn(guids, write))
  }

  deleteResources(guids: string[]) {
    return noteApi.deleteResourcesDao(guids)
  }

  async getVireZuzaStatus(guids: string[]) {
    return (await noteApi.getNoteStatusByGuids(guids)) ?? []
  }

  /** Changes the cached note, and gives the record to write. */
  private change(note: Note, changed: NoteField[]): Note {
    // With `changed` as `['title']` this gives `title`, `guid` and `dirty: 1`.
    const fields = writtenFields(note, changed)
    const cached = this.findNote(note.guid)
    if (cached) Object.assign(cached, fields)
    // The database never takes `originContent` from an update: it would only double what is sent.
    return excludeNilProp({ ...fields, originContent: undefined })
  }
}

/**
 * Whatever the given record says, the stored one is marked as changed and not deleted.
 */
function storedResource(resource: Resource): Resource {
  const { guid, noteGuid, name, mime, resType, resourceKey, domainAddr, resourceSize, fileID } = resource
  const { createTime, updateTime, sort, category } = resource
  const file = { name, mime, resType, resourceKey, domainAddr, resourceSize, fileID }
  return { guid, noteGuid, ...file, createTime, updateTime, sort, category, dirty: 1, deleted: LIVE }
}
