/** For developers: writes as another device would, behind the storage's back, so that a pull has something to find. */
import { guid } from '@/base/common/random-words'
import { documentApi } from '../api/document-api'
import { renameEntry } from './rename'
import { retryHttpRequest } from './retry'
import { storage } from './storage'

export async function mock(kind: 'create' | 'rename' | 'delete' | 'phy_delete') {
  // The count is only read here. No answer is merged and `setUSN` isn't called, so the next pull
  // still compares with the old count.
  const lastUpdateCount = storage.getUSN()
  const now = Date.now()
  if (kind === 'create') {
    const file = { name: 'mock.docx', mime: 'docx', documentKey: '1212', documentSize: 212 }
    const syncUp = [{ guid: guid(), createTime: now, ...file }]
    return retryHttpRequest(documentApi.createDoc, { lastUpdateCount, syncUp })
  }
  const [first] = storage.data.documents
  // An empty list leaves nothing to rename or delete.
  if (!first) return undefined
  if (kind === 'rename') {
    const syncUp = [renameEntry({ ...first, name: `${first.name}1`, updateTime: now })]
    return retryHttpRequest(documentApi.updateDoc, { lastUpdateCount, syncUp })
  }
  // The computed key must come last, because it replaces one of the two empty lists: 'delete' puts
  // the id in `remove`, and 'phy_delete' puts it in `delete`.
  const lists = { remove: [], delete: [], [kind === 'delete' ? 'remove' : 'delete']: [first.guid] }
  return retryHttpRequest(documentApi.expungeDoc, { lastUpdateCount, updateTime: now, ...lists })
}
