/** Adds, renames and removes the tags of a note, which holds two at most. */
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { guid } from '@/base/common/random-words'
import { $message } from '@/ui-kit/feedback/message'
import { localData } from '../cache/local-data'
import { MAX_TAGS } from '../cache/local-data-common'
import { LIVE, type Note, type Tag } from '../common/records'
import { without } from '../list-helpers'
import { changeListedNote, findNoteByGuid } from './note-list'

const SHAKE_CLASS = 'shakeX'

/**
 * The tag starts with `dirty: 1`, so it counts as not uploaded yet. A caller may pass an earlier
 * creation time, but the update time is the present moment either way.
 */
export function createTagObject(noteGuid: string, name: string, createTime = Date.now()): Tag {
  const look = { bgColor: 'yellow', type: 0 }
  return { guid: guid(), noteGuid, name, ...look, dirty: 1, deleted: LIVE, createTime, updateTime: Date.now() }
}

const listedTags = (noteGuid: string) => findNoteByGuid(noteGuid)?.tags ?? []

/**
 * Changes the listed note first and stores what `changeListedNote` gives back, so the local data
 * gets the note with its new fields. When that gives back nothing, nothing is stored.
 */
function saveTags(noteGuid: string, fields: Partial<Note>) {
  const note = changeListedNote(noteGuid, fields)
  // Tags are records of their own; the note is only marked for upload.
  if (note) void localData.updateNote(note, [])
}

/** Goes by the listed note's tags alone. @public */
export function updateTagToStoreTags(note: Pick<Note, 'guid'>, name: string): 'overlimit' | '' {
  const tags = listedTags(note.guid)
  // With one tag listed a second still gets in. With two, the method returns before a tag is made
  // or stored.
  if (tags.length >= MAX_TAGS) {
    warnOfLimit()
    return 'overlimit'
  }
  const tag = createTagObject(note.guid, name)
  localData.addTag(tag)
  saveTags(note.guid, { tags: [...tags, tag], dirty: 1 })
  return ''
}

/** Also minds the stored tags, to which a sync may have added one. Never rejects. */
export async function addTagToLocalData(note: Pick<Note, 'guid'>, name: string) {
  try {
    if (!(await localData.checkTagsIsOverlimit(note.guid))) {
      // A refusal returns "overlimit", which is truthy, and success returns "", so the row shakes
      // only on a refusal. The warning has been shown by then.
      if (updateTagToStoreTags(note, name)) shakeTagRow(note.guid)
    } else if (listedTags(note.guid).length >= MAX_TAGS) {
      // `updateTagToStoreTags` isn't called on this path, so the warning has to come from here.
      warnOfLimit()
      shakeTagRow(note.guid)
    }
  } catch (error) {
    commonLog(`addTagToLocalData error: ${errorText(error)}`, 'error')
  }
}

export function deleteTag(noteGuid: string, tagGuid: string) {
  localData.deleteTag(tagGuid)
  saveTags(noteGuid, { tags: without(listedTags(noteGuid), [tagGuid]) })
}

/** Never rejects. */
export async function updateTagName(noteGuid: string, tagGuid: string, name: string) {
  try {
    if (await localData.checkTagsIsOverlimit(noteGuid, tagGuid)) return
    const tags = listedTags(noteGuid)
    const tag = tags.find((each) => each.guid === tagGuid)
    if (!tag) return
    // Changes the tag in place, so the `tags` array saved below already holds the new name.
    Object.assign(tag, { name, dirty: 1, updateTime: Date.now() })
    // Started before the list changes but awaited after it, so the new name shows without waiting
    // for the write. The await stays inside the `try` so that a failed write is logged.
    const writing = localData.updateTag(tagGuid, tag)
    saveTags(noteGuid, { tags })
    await writing
  } catch (error) {
    commonLog(`updateTagName error: ${errorText(error)}`, 'error')
  }
}

const warnOfLimit = () => $message.warning('单条笔记最多可添加2个标签')

function shakeTagRow(noteGuid: string) {
  // The timeout lets Vue finish pending rendering, so the row is looked up as it then stands. When
  // no row matches, nothing happens.
  setTimeout(() => {
    const rows = [...document.querySelectorAll<HTMLElement>('.note-container')]
    const tags = rows.find((row) => row.dataset.guid === noteGuid)?.querySelector('.flag-list')
    tags?.classList.add(SHAKE_CLASS)
    // If the class stayed on, adding it at the next refusal would change nothing and no animation
    // would start.
    tags?.addEventListener('animationend', () => tags.classList.remove(SHAKE_CLASS), { once: true })
  })
}
