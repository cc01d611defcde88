/*
 * Runs the transfer list's actions through the real store. Both tests activate a fresh Pinia
 * first, so no record carries over from one to the other.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { useCommonStore } from './common-store'

test('files of one name that arrive together are told apart, and go with their device', () => {
  setActivePinia(createPinia())
  const store = useCommonStore()
  const file = { fileName: 'a.txt', ts: 1, fileSize: 1, from: 'Z', to: 'pc', status: 0, savePath: '' }
  // The same object goes in twice within one call, so both names meet in one millisecond: the
  // second id takes the next free one.
  store.PUSH_FILE_TRANSFER_RECORDS([file, file])
  store.PUSH_FILE_TRANSFER_RECORDS({ ...file, from: 'pc', to: 'Y' })
  const [first, second] = store.transferRecords
  store.UPDATE_TRANSFER_RECORD({ ...first!, status: 2 })
  expect(store.transferRecords.map(({ status }) => status)).toEqual([2, 0, 0])
  expect(second!.id).not.toBe(first!.id)
  // Drops both records from Z; the one from pc to Y names Z at neither end.
  store.REMOVE_TRANSFER_RECORD('Z')
  expect(store.transferRecords.map(({ to }) => to)).toEqual(['Y'])
})

test('records without a file name are refused as a whole', () => {
  setActivePinia(createPinia())
  const store = useCommonStore()
  // The names are checked before the list is assigned, so a refused batch adds nothing.
  expect(() => store.PUSH_FILE_TRANSFER_RECORDS([{}, {}] as never)).toThrow('no file name')
  expect(store.transferRecords).toEqual([])
})
