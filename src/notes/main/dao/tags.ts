/** Tags. A row belongs to one note; the same name on two notes is two rows. */
import { ERASED, LIVE, type Tag } from '../../common/records'
import { failAs, LIST, pick, printFailure, type Methods } from './methods'

/**
 * It ends in a WHERE clause, so that both reads can add their own condition with AND.
 */
const LIVE_TAGS = `SELECT * FROM Tag WHERE deleted = ${LIVE}`

export const tagReads = {
  note_findTags(guids) {
    return this.allWithParams<Tag>(`${LIVE_TAGS} AND guid IN ${LIST}`, [guids]).catch(failAs('findTags failed'))
  },

  note_findNoteTags(noteGuid) {
    return this.allWithParams<Tag>(`${LIVE_TAGS} AND noteGuid = ?`, [noteGuid])
      .catch(printFailure('error'))
      .catch(failAs('findTags failed'))
  },
} satisfies Methods

export const tagWrites = {
  note_insertTag(tag) {
    // The tag is stored as given, `dirty` included; the other writes set that mark themselves.
    return this.insert('Tag', { ...tag })
  },

  note_deleteTag(guid) {
    // The row stays in the table, marked as erased and as still to be uploaded.
    return this.update('Tag', { guid, deleted: ERASED, dirty: 1 }, 'guid')
  },

  note_updateTag(tag) {
    // A change of `deleted` is ignored here; `note_updateTags` accepts it.
    return this.update('Tag', { ...pick(tag, ['guid', 'name', 'updateTime']), dirty: 1 }, 'guid')
  },

  note_updateTags(tags) {
    // Either all the tags change or none does.
    return this.transaction(async () => {
      for (const tag of tags) {
        await this.update('Tag', { ...pick(tag, ['guid', 'deleted', 'name', 'updateTime']), dirty: 1 }, 'guid')
      }
    })
  },
} satisfies Methods
