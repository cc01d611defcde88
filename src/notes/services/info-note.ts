/** Makes a note of a shared article. It goes straight to the database or the cloud, and shows with the next list. */
import { isWeb } from '@/base/common/build'
import { answered } from '../api/client'
import { syncApi } from '../api/sync-api'
import { localData } from '../cache/local-data'
import { SyncType, type Note } from '../common/records'
import { setUpdateCountAfterWrite } from '../constants'
import { newNote } from './create-note'
import { createResource, updateResourcesToLocalData } from './resources'
import { convertInfoToNote, type SharedArticle } from './shared-article'
import { createTagObject } from './tags'

const SHARED_TYPE = 2
const DIGEST_LENGTH = 60
/** The name by which the notes apps know the tag of shared articles. */
const SHARED_TAG = '100'

/** Resolves with the new note's guid. */
export async function createInfoNote(article: SharedArticle): Promise<string> {
  const { title, subtitle, content, attachArray, metaSourceMap } = await convertInfoToNote(article)
  const contentDigest = subtitle.slice(0, DIGEST_LENGTH)
  const note: Note = { ...newNote(), title, contentDigest, content, originContent: '', stickTop: 0, type: SHARED_TYPE }
  const resources = attachArray.map((picture, at) => createResource(note, picture, metaSourceMap[picture.guid]!, at))
  const tag = createTagObject(note.guid, SHARED_TAG)

  if (isWeb) {
    const type = SyncType.Note
    const { updateCount: lastUpdateCount } = await answered(syncApi.getSyncState({ type }))
    const records = { noteBooks: [], notes: [note], tags: [tag], resources }
    setUpdateCountAfterWrite((await answered(syncApi.createSync({ type, lastUpdateCount, ...records }))).updateCount)
  } else {
    await localData.addNewNote(note, true)
    if (resources.length) await updateResourcesToLocalData({ newResources: resources, pureDao: true })
    localData.addTag(tag)
  }
  return note.guid
}
