/*
 * Inlines the fixture pictures as data URLs, turns them into blobs and compares their rotations in
 * glob order, with the text blob's 0 last.
 */
import { expect, test } from 'vitest'
import { base64ToBlob, getRotateFromFile } from './conversions'

const pictures = import.meta.glob<string>('./fixtures/orientation-*.jpg', {
  query: '?inline',
  import: 'default',
  eager: true,
})

test('the rotation follows the EXIF orientation, and is 0 for what is no picture', async () => {
  const blobs = [...Object.values(pictures).map((url) => base64ToBlob(url)), new Blob(['text'])]
  expect(await Promise.all(blobs.map(getRotateFromFile))).toEqual([0, 0, 180, 0, 0, 90, 0, 270, 0])
})
