/** The cloud album: its lists, uploads whole and in parts, and the account's space. It checks what it is sent. */
import { createHash, randomUUID } from 'node:crypto'
import type { Commands } from '../control-route.ts'
import { AlbumLibrary, type Meta } from './album-library.ts'
import { Refusal, type CloudRequest, type CloudService, type Routes } from './service.ts'

const MIB = 1024 * 1024
const TOKEN_LIFE_MS = 3_600_000
const REFUSED = 10_000
const SPACE_FULL = 23_000
const PART_IS_THERE = 25_999

/** Where the desktop build and the web build reach the service. */
const PREFIXES = ['/qalbum', '/album-api']

/**
 * An upload from its announcement on. The library learns of it when the content is complete.
 */
interface Item {
  /** As the lists show it, once its bytes are there. */
  meta: Meta
  fileName: string
  fileSize: number
  checkSum: string
  thumbnail?: Buffer
  parts: Buffer[]
  /** The file, once all its bytes have come and match its checksum. */
  content?: Buffer
}

const md5 = (bytes: Buffer) => createHash('md5').update(bytes).digest('hex')

/**
 * An upload runs in a fixed order: fetch a token, announce the file to get its `metaId`, send the
 * bytes whole or in parts with both in the headers, then confirm. The routes that take bytes have
 * no prefix, because `announce` hands out the bare address of the cloud as `uploadUrl`.
 */
export class AlbumService implements CloudService {
  totalSize = 5120 * MIB
  partSize = 4 * MIB
  /** By `metaId`. */
  readonly items = new Map<string, Item>()
  /**
   * Declared before `routes`, which spreads the library's routes while the fields are being built.
   */
  readonly library = new AlbumLibrary()
  private readonly tokens = new Set<string>()

  private readonly url: () => string

  constructor(url: () => string) {
    this.url = url
  }

  readonly routes: Routes = {
    ...withPrefixes({
      ...this.library.routes,
      '/api/suite/web/meta/getStsToken.do': () => this.newToken(),
      '/api/suite/web/meta/preUpload.do': (request) => this.announce(request),
      '/api/suite/web/meta/confirmUpload.do': ({ body }) => void this.item(metaIdIn(body)),
      '/api/suite/pc/meta/confirmRangeUpload.do': ({ body }) => this.confirm(metaIdIn(body)),
      '/api/suite/web/meta/abortUpload.do': ({ body }) => void this.items.delete(metaIdIn(body)),
      '/api/suite/web/meta/storageUsage.do': () => this.space(),
      '/api/suite/web/storage/detail.do': () => this.space(),
      '/api/suite/web/storage/config.do': () => SPACE_LEGEND,
      '/api/suite/pc/storage/config.do': () => SPACE_LEGEND,
      '/api/suite/web/system/getCfg.do': () => ({ cleanCycle: 30 }),
    }),

    '/api/file/web/thumbUpload.do': async (request) => {
      const { item, bytes } = await this.receive(request)
      item.thumbnail = bytes
    },
    '/api/file/web/upload.do': async (request) => {
      const { item, bytes } = await this.receive(request)
      // A file sent whole is stored as part 0, so it passes the same completeness test as one in
      // parts.
      this.store(item, 0, bytes)
    },
    '/api/file/web/rangeUpload.do': async (request) => {
      const { item, bytes } = await this.receive(request)
      const index = Number(request.headers['x-yun-partidx'])
      if (Number(request.headers['x-yun-length']) !== bytes.length) throw new Refusal(REFUSED, 'wrong length')
      // The same part sent twice gets a code of its own, so the caller can tell it from a failure.
      // Different bytes at the same index replace the earlier ones.
      if (item.parts[index]?.equals(bytes)) throw new Refusal(PART_IS_THERE, 'the part is there already')
      this.store(item, index, bytes)
    },
  }

  readonly commands: Commands = {
    /** `album-space 100`: the account has 100 MiB in all. */
    'album-space': (mebibytes = '5120') => void (this.totalSize = Number(mebibytes) * MIB),
    /** `album-folder Holidays`: an album, as if from the phone. */
    'album-folder': (name = 'From the phone') => this.library.addFolder(name),
  }

  /**
   * Counts the announced sizes, so unfinished uploads take up space until they are aborted.
   */
  get usedSize(): number {
    return [...this.items.values()].reduce((sum, { fileSize }) => sum + fileSize, 0)
  }

  /**
   * The rate is a percentage: 1280 MiB used of 5120 gives 25.
   */
  private space() {
    const { usedSize, totalSize } = this
    const totalSizeLabel = `${Math.round(totalSize / MIB)}MB`
    return {
      usedSize,
      totalSize,
      totalSizeLabel,
      reduceSize: 0,
      capacitySources: [{ type: 'free', label: totalSizeLabel }],
      rateInfo: { details: [{ type: 'ALBUM', rate: (100 * usedSize) / totalSize }] },
    }
  }

  private newToken() {
    const stsToken = randomUUID()
    this.tokens.add(stsToken)
    return { stsToken, stsRemaining: TOKEN_LIFE_MS }
  }

  private announce({ body }: CloudRequest) {
    const { fileName, fileSize, checkSum } = body as Item
    // Checked before the item exists, so a refused file takes no space. One that fills the account
    // exactly is let in.
    if (this.usedSize + fileSize > this.totalSize) throw new Refusal(SPACE_FULL, 'cloud space full')
    const metaId = randomUUID()
    this.items.set(metaId, { meta: { ...(body as Meta), metaId }, fileName, fileSize, checkSum, parts: [] })
    return { metaId, partSize: this.partSize, uploadUrl: this.url() }
  }

  private store(item: Item, index: number, bytes: Buffer) {
    item.parts[index] = bytes
    // Parts may come in any order; the filter skips the gaps of those still to come. A file of 10
    // MiB in parts of 4, 4 and 2 is joined after each one, but the first two make 8 and the method
    // ends at the length test. The checksum then shows whether the joined bytes are the announced
    // file.
    const whole = Buffer.concat(item.parts.filter(Boolean))
    if (whole.length !== item.fileSize || md5(whole) !== item.checkSum) return
    item.content = whole
    this.library.add(item.meta)
  }

  /**
   * Returns nothing when the file is complete, which goes out as a plain success.
   */
  private confirm(metaId: string) {
    if (!this.item(metaId).content) throw new Refusal(REFUSED, 'the file is incomplete')
  }

  /**
   * Turns an unknown or aborted id into a refusal, so callers needn't test for undefined.
   */
  private item(metaId: string): Item {
    const item = this.items.get(metaId)
    if (!item) throw new Refusal(REFUSED, 'unknown item')
    return item
  }

  private async receive({ headers, bytes: body }: CloudRequest) {
    if (!this.tokens.has(String(headers['x-yun-ststoken']))) throw new Refusal(REFUSED, 'unknown token')
    const item = this.item(String(headers['x-yun-metaid']))
    // Lets the platform parse the multipart form. It needs the raw bytes, as decoding to text
    // would damage binary content, and the original content type, which holds the boundary between
    // the fields.
    const form = await new Response(new Uint8Array(body), {
      headers: { 'content-type': headers['content-type'] ?? '' },
    }).formData()
    const bytes = Buffer.from(await (form.get('file') as File).arrayBuffer())
    // The checksum covers the bytes of this one request, so for a part it differs from the whole
    // file's, which `store` compares.
    if (md5(bytes) !== headers['x-yun-checksum']) throw new Refusal(REFUSED, 'wrong checksum')
    return { item, bytes }
  }
}

const SPACE_LEGEND = { CN: { useSource: { ALBUM: { label: '相册', rateColor: '#ff579cf8' } } } }

const metaIdIn = (body: unknown) => (body as { metaId: string }).metaId

function withPrefixes(routes: Routes): Routes {
  const entries = Object.entries(routes)
  // Each path is served once per prefix by the same function, so both builds see the same items:
  // '/qalbum/api/suite/web/meta/list.do' and '/album-api/api/suite/web/meta/list.do' give one
  // list.
  return Object.fromEntries(PREFIXES.flatMap((prefix) => entries.map(([path, route]) => [prefix + path, route])))
}
