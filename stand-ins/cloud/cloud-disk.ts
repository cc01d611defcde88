/** The cloud disk with its file server: tokens that run out, uploads whole or in parts with checksums, a limited space. */
import { createHash, randomUUID } from 'node:crypto'
import { RawAnswer, Refusal, type CloudRequest, type CloudService, type Routes } from './service.ts'

export const META = '/clouddisk-api/api/suite/web/meta'
export const FILE_SERVER = '/api/file/webdisk'

const SPACE_FULL = 23_000
const NEEDS_CONFIRMATION = 25_999
const REFUSED = 29_001
const ONE_TIME = 2
const CONFIRMS_FILE = 1
const TYPES_WITH_THUMBNAIL = [1, 2]

/**
 * What the client says of a file before it sends a byte. `checkSum` is the MD5 of the whole file
 * in lower-case hex, and `complete` holds the content against it.
 */
interface Announced {
  name: string
  fileSize: number
  checkSum: string
  metaType: number
  mimeType: string
}

export interface DiskFile extends Announced {
  /**
   * By part index. Parts may come in any order, so there can be holes until the last has arrived;
   * an upload in one piece fills only index 0.
   */
  parts: Buffer[]
  /** Set once the upload is complete. */
  content?: Buffer
  thumbnail?: Buffer
}

const md5 = (bytes: Buffer) => createHash('md5').update(bytes).digest('hex')
const header = ({ headers }: CloudRequest, name: string) => String(headers[`x-yun-${name}`] ?? '')

/**
 * An upload starts in `preUpload`, which files the announcement under a new id. `receive` then
 * adds the bytes, and `complete` joins them into `content`, at once or when the client confirms.
 * Until `content` is set, the file can't be downloaded and has no file domain.
 */
export class CloudDisk implements CloudService {
  readonly files = new Map<string, DiskFile>()
  space = 5 * 1024 ** 3
  partSize = 4 * 1024 ** 2
  tokenLifeMs = 3_600_000
  /** The file server has the client confirm what it has sent. */
  asksToConfirm = false
  /** The upload of the part with this index breaks off, once. */
  failingPart: number | undefined

  private readonly tokens = new Map<string, { end: number; isOneTime: boolean }>()
  private readonly domain: () => string

  /**
   * A function, so that the address is asked for with each answer and needn't be known when the
   * disk is made.
   */
  constructor(domain: () => string) {
    this.domain = domain
  }

  readonly routes: Routes = {
    [`${META}/getStsToken.do`]: ({ body }) => {
      const stsToken = randomUUID()
      const isOneTime = (body as { tokenType: number }).tokenType === ONE_TIME
      this.tokens.set(stsToken, { end: Date.now() + this.tokenLifeMs, isOneTime })
      return { stsToken, stsRemaining: this.tokenLifeMs }
    },
    // The new life counts from now and isn't added to the old end. A token that has run out can't
    // be revived.
    [`${META}/deferStsToken.do`]: ({ query }) => {
      const token = this.tokens.get(query.stsToken ?? '')
      if (!token || token.end <= Date.now()) throw new Refusal(REFUSED, 'token expired')
      token.end = Date.now() + this.tokenLifeMs
      return { remaining: this.tokenLifeMs }
    },
    [`${META}/fileDomain.do`]: ({ body }) => {
      // Unknown ids and unfinished uploads are left out of the reply without an error.
      const known = (body as { metaIds: string[] }).metaIds.filter((id) => this.files.get(id)?.content)
      return { fileDomain: known.map((metaId) => ({ metaId, domain: this.domain() })) }
    },
    [`${META}/preUpload.do`]: ({ body }) => this.preUpload(body as Announced),
    [`${META}/confirmUpload.do`]: ({ body }) => {
      const { metaId, mode, checkSum } = body as { metaId: string; mode: number; checkSum: string }
      const file = this.file(metaId)
      // The checksum may be that of the thumbnail or of any one part. Parts not yet received are
      // undefined here and are skipped.
      const isThere = [file.thumbnail, ...file.parts].some((bytes) => bytes && md5(bytes) === checkSum)
      if (!isThere) throw new Refusal(REFUSED, 'nothing with this checksum has arrived')
      if (mode === CONFIRMS_FILE) complete(file)
    },
    [`${META}/confirmRangeUpload.do`]: ({ body }) => {
      const { metaId, checkSumList } = body as { metaId: string; checkSumList: string[] }
      const file = this.file(metaId)
      // Compares the lists as text, so number and order of the parts count. A part that hasn't
      // come leaves a gap in the text, as in `a,,c` against `a,b,c`, and the upload is refused.
      if (String(file.parts.map(md5)) !== String(checkSumList)) throw new Refusal(REFUSED, 'the parts differ')
      complete(file)
    },
    [`${META}/abortUpload.do`]: ({ body }) => void this.files.delete((body as { metaId: string }).metaId),

    [`${FILE_SERVER}/upload.do`]: (request) =>
      this.receive(request, (file, bytes) => {
        file.parts = [bytes]
        if (!this.asksToConfirm) complete(file)
      }),
    [`${FILE_SERVER}/thumbUpload.do`]: (request) => this.receive(request, (file, bytes) => (file.thumbnail = bytes)),
    [`${FILE_SERVER}/rangeUpload.do`]: (request) => {
      const index = Number(header(request, 'partidx'))
      if (index !== this.failingPart) return this.receive(request, (file, bytes) => (file.parts[index] = bytes))
      // Cleared before the answer, so that a second try with the same part gets through. The
      // broken request never reaches `receive`, so it keeps nothing and uses up no one-time token.
      this.failingPart = undefined
      return new RawAnswer({ status: 502, body: 'Bad Gateway' })
    },
    [`${FILE_SERVER}/download.do`]: (request) => this.serve(header(request, 'ststoken'), header(request, 'metaid')),
    // The token comes in the query here, and the file's id is the last part of the path; for a
    // thumbnail it is the last but one.
    [`${FILE_SERVER}/source/*`]: ({ path, query }) => this.serve(query.stsToken, path.split('/').at(-1)),
    [`${FILE_SERVER}/thumb/*`]: ({ path, query }) => this.serve(query.stsToken, path.split('/').at(-2), 'thumbnail'),

    /** The notes service fetches a web address for the web build. */
    '/note-api/fileUrl/download': async ({ bytes }) => {
      const answer = await fetch(new URLSearchParams(String(bytes)).get('url') ?? '').catch(() => undefined)
      if (!answer?.ok) return new RawAnswer({ status: 502, body: 'Bad Gateway' })
      return bytesAnswer(await answer.bytes(), answer.headers.get('content-type'))
    },
  }

  readonly commands = {
    /** `disk-space 1000`: the cloud space has this many bytes. */
    'disk-space': (bytes = '0') => void (this.space = Number(bytes)),
    'disk-fail-part': (index = '0') => void (this.failingPart = Number(index)),
    'disk-expire-tokens': () => this.tokens.clear(),
  }

  private preUpload(announced: Announced) {
    const files = [...this.files.values()]
    // Counts the announced size of every file, finished or not, so an upload takes its space from
    // the start and gives it back when aborted. With a space of 1000 and 600 announced, 400
    // remain, and a file of 500 is refused. The space can be set below what is used, hence the
    // lower bound of 0.
    const remainSpace = Math.max(0, this.space - files.reduce((used, { fileSize }) => used + fileSize, 0))
    if (announced.fileSize > remainSpace) {
      return new RawAnswer({ body: { code: SPACE_FULL, msg: 'cloud space full', data: { remainSpace } } })
    }
    const metaId = randomUUID().replaceAll('-', '')
    // If a finished file has the same checksum, the new one shares its content and is complete at
    // once, without an upload. It still takes up space of its own.
    const content = files.find((file) => file.content && file.checkSum === announced.checkSum)?.content
    this.files.set(metaId, { ...announced, parts: [], content })
    return {
      metaId,
      uploadUrl: this.domain(),
      partSize: this.partSize,
      needUpload: !content,
      needAsPart: announced.fileSize > this.partSize,
      thumbnail: { shouldCreate: TYPES_WITH_THUMBNAIL.includes(announced.metaType) },
    }
  }

  /**
   * The token is checked first, so a one-time token is spent even if the checksum turns out wrong.
   * The checksum in the header is that of the bytes in this request, not of the whole file.
   */
  private async receive(request: CloudRequest, keep: (file: DiskFile, bytes: Buffer) => unknown) {
    if (!this.admits(header(request, 'ststoken'))) return new RawAnswer({ status: 401 })
    const headers = { 'content-type': request.headers['content-type'] ?? '' }
    // A `Response` is used only for its parser, which needs the original content type because that
    // names the boundary between the form's fields.
    const form = await new Response(new Uint8Array(request.bytes), { headers }).formData()
    const bytes = Buffer.from(await (form.get('file') as Blob).arrayBuffer())
    if (md5(bytes) !== header(request, 'checksum')) throw new Refusal(REFUSED, 'wrong checksum')
    keep(this.file(header(request, 'metaid')), bytes)
    // Thrown after `keep`, as the confirmation that follows looks for the bytes among those
    // already stored.
    if (this.asksToConfirm) throw new Refusal(NEEDS_CONFIRMATION, 'confirm the upload')
    return undefined
  }

  private serve(token = '', metaId = '', what: 'content' | 'thumbnail' = 'content') {
    if (!this.admits(token)) return new RawAnswer({ status: 401 })
    const file = this.files.get(metaId)
    if (!file?.[what]) return new RawAnswer({ status: 404 })
    return bytesAnswer(file[what], what === 'content' ? file.mimeType : 'image/png')
  }

  /**
   * Asking uses up a one-time token, expired or not, so this may be called only once for a
   * request.
   */
  private admits(given: string): boolean {
    const token = this.tokens.get(given)
    if (token?.isOneTime) this.tokens.delete(given)
    return token !== undefined && token.end > Date.now()
  }

  private file(metaId: string): DiskFile {
    const file = this.files.get(metaId)
    if (!file) throw new Refusal(REFUSED, 'no such upload')
    return file
  }
}

function complete(file: DiskFile) {
  // Holes are dropped before joining, so a missing part shows up as a wrong checksum. `content`
  // then stays unset.
  const content = Buffer.concat(file.parts.filter(Boolean))
  if (md5(content) !== file.checkSum) throw new Refusal(REFUSED, 'the file differs from what was announced')
  file.content = content
}

const bytesAnswer = (body: Uint8Array, type: string | null) =>
  new RawAnswer({
    body,
    headers: {
      'content-type': type || 'application/octet-stream',
      'content-length': `${body.length}`,
      // Without this a link to a file on another origin would replace the page instead of downloading.
      'content-disposition': 'attachment',
    },
  })
