/*
 * Runs attachmentsOf on one note whose text has lost a passage and gained a picture, and checks
 * which files remain and in what order. The files that the new text names come first, in its
 * order, then g-unnamed, which neither text names.
 */
import { expect, test, vi } from 'vitest'
import type { Resource } from '@/notes/common/records'
import { attachmentsOf } from './attachments'

vi.mock('hugerte', () => ({ default: {} }))

const resource = (guid: string, name: string) => ({ guid, name }) as Resource
const picture = (name: string) => `<qnote-image filename="${name}"></qnote-image>`

test('a note keeps the files that it names, and those that it never named', () => {
  // The word "cover" in this paragraph must not count as naming cover.png, or that file would be
  // taken for a removed one.
  const deleted = `${picture('IMG_2.png')}<p>the cover</p><qnote-audio name="Talk" filename="RECD_6"></qnote-audio>`
  const note = {
    knownXml: `${picture('IMG_1_tuya.png')}${deleted}${picture('IMG_20.png')}<qnote-unknown><x file="MAP_3.bin"></x></qnote-unknown>`,
    resources: [
      resource('g-doodle', 'IMG_1_tuya.png'),
      resource('g-strokes', 'IMG_1_tuya_sd.gft'),
      resource('g-deleted', 'IMG_2.png'),
      resource('g-deleted-recording', 'RECD_6.mp3'),
      resource('g-newer', 'MAP_3.bin'),
      resource('g-unnamed', 'cover.png'),
      resource('g-undone', 'IMG_5.png'),
    ],
  }
  const xml = picture('IMG_4.png') + note.knownXml.replace(deleted, '')
  // IMG_5.png was added but the text no longer names it, so it is dropped.
  const sources = {
    'IMG_4.png': 'g-added',
    'g-added': { metaId: 'm' },
    'IMG_5.png': 'g-undone',
    'g-undone': { metaId: 'n' },
  }

  const { attachArray, metaSourceMap } = attachmentsOf(xml, note, sources)
  expect(attachArray!.map(({ guid }) => guid)).toEqual(['g-added', 'g-doodle', 'g-strokes', 'g-newer', 'g-unnamed'])
  expect(attachArray![0]).toMatchObject({ type: 'image', category: 3 })
  expect(metaSourceMap!['g-added']).toEqual({ guid: 'g-added', metaId: 'm' })
})
