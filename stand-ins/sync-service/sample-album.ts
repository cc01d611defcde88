/** A small album of real files, as the sync service would have brought it down from the cloud. */
import { createHash } from 'node:crypto'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { insertRow } from './album-tables.ts'

const PHONE = '/storage/emulated/0'
const CAMERA = { clientBucketId: 100, clientPathMode: 1, clientPathAlias: '相机', folderId: '' }
const TRIP = { clientBucketId: 200, clientPathMode: 3, clientPathAlias: 'Trip', folderId: 'folder-200' }
/**
 * The album is told by identity, so a copy of CAMERA with equal fields would get the Trip path.
 * Pass one of the two constants themselves.
 */
const pathOf = (album: typeof CAMERA) => (album === CAMERA ? `${PHONE}/DCIM/Camera` : `${PHONE}/Pictures/Trip`)

const BURST_ID = 12_345
/**
 * Months count from zero here, so 4 is May: 1 May 2024, 10:00 UTC.
 */
const FIRST_TAKEN = Date.UTC(2024, 4, 1, 10)
const SIZE = { width: 320, height: 240 }

/**
 * A sample's position sets its `metaId` and its time, so inserting one in the middle shifts those
 * after it. IMG_1.jpg stands in both albums on purpose of the paths alone: only the folder tells
 * the two files apart.
 */
const SAMPLES = [
  { album: CAMERA, fileName: 'IMG_1.jpg', color: 'tomato' },
  { album: CAMERA, fileName: 'IMG_2.jpg', color: 'gold' },
  { album: CAMERA, fileName: 'BURST_1.jpg', color: 'skyblue', indexInGroup: 1 },
  { album: CAMERA, fileName: 'BURST_2.jpg', color: 'steelblue', indexInGroup: 2 },
  { album: CAMERA, fileName: 'BURST_3.jpg', color: 'navy', indexInGroup: 3 },
  { album: CAMERA, fileName: 'VID_1.mp4', color: 'gray', isVideo: true },
  { album: CAMERA, fileName: 'IMG_3.jpg', color: 'black', isRecycled: true },
  { album: TRIP, fileName: 'IMG_1.jpg', color: 'seagreen' },
]

/** What the phone appends to each shot of a burst. */
export function groupTrailer(groupId: number): Buffer {
  const trailer = Buffer.from(`0000002f${'61'.repeat(23)}0500000000ffffffff1b2a39485766758493a2b1`, 'hex')
  // The four bytes at 28 follow 4 + 23 + 1 bytes of the text above, where it holds zeros. For
  // 12345 they become 00 00 30 39. An id beyond a signed 32-bit integer throws.
  trailer.writeInt32BE(groupId, 28)
  return trailer
}

async function picture(background: string): Promise<Buffer> {
  // Loaded on the first picture, so that importing this module for `groupTrailer` alone does not
  // load the image library.
  const { default: sharp } = await import('sharp')
  return sharp({ create: { ...SIZE, channels: 3, background } })
    .jpeg()
    .toBuffer()
}

async function save(path: string, bytes: Buffer) {
  await mkdir(dirname(path), { recursive: true })
  await writeFile(path, bytes)
}

/** Writes the rows, and the files below `saveDir`. Returns the rows' ids. */
export async function addSampleAlbum(database: DatabaseSync, saveDir: string): Promise<number[]> {
  const { clientBucketId, folderId } = TRIP
  const names = { folderName: 'Trip', clientBucketDisplayName: 'Trip' }
  insertRow(database, 'AlbumFolder', {
    clientBucketId,
    folderId,
    ...names,
    clientPath: pathOf(TRIP),
    createTime: FIRST_TAKEN,
  })

  const ids: number[] = []
  for (const [at, { album, fileName, color, indexInGroup = 0, isVideo, isRecycled }] of SAMPLES.entries()) {
    const thumbnail = await picture(color)
    const content = isVideo ? await readFile(new URL('./sample-clip.mp4', import.meta.url)) : thumbnail
    // The trailer has to be added before hashing, because `md5` and `totalSize` must describe the
    // bytes that are written. The thumbnail stays without it.
    const bytes = indexInGroup ? Buffer.concat([content, groupTrailer(BURST_ID)]) : content
    const md5 = createHash('md5').update(bytes).digest('hex')
    // Each sample is a minute later than the one before, so the times follow the list's order.
    const time = FIRST_TAKEN + at * 60_000
    const record = {
      ...album,
      ...SIZE,
      ...(isVideo
        ? { mediaType: 3, mediaFormat: 'video/mp4', duration: 1000 }
        : { mediaType: 1, mediaFormat: 'image/jpeg' }),
      ...(indexInGroup ? { groupId: String(BURST_ID), groupType: 1, indexInGroup } : {}),
      metaId: `meta-${at + 1}`,
      fileName,
      clientCreateTime: time,
      createTime: time,
      modifiedTime: time,
    }
    const original_data = `${pathOf(album)}/${fileName}`
    const local = { md5, totalSize: bytes.length, original_data, save_dir: saveDir, user_status: isRecycled ? 3 : 2 }
    const id = insertRow(database, 'AlbumFront', { ...record, ...local })
    const thumb_data = `/thumb/${String(id).padStart(5, '0')}.jpg`
    // The thumbnail's name is made from the row's id, which exists only after the insert. Id 7
    // gives /thumb/00007.jpg.
    database.prepare('UPDATE AlbumFront SET thumb_data = ? WHERE _id = ?').run(thumb_data, id)

    const storage = { singleFilePartCheckSum: md5, checkSumVersion: 2, totalSize: bytes.length }
    const downloaded = { ...record, clientPath: pathOf(album), storage, extAttrMap: { clientDateAddTime: time } }
    insertRow(database, 'AlbumLocal', { front_id: id, pre_download_result: JSON.stringify(downloaded) })
    // Both stored paths begin with a slash, so `saveDir` must come without one at its end.
    await save(saveDir + original_data, bytes)
    await save(saveDir + thumb_data, thumbnail)
    ids.push(id)
  }
  return ids
}
