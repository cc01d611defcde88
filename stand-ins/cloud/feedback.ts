/** The feedback service: users' reports with their pictures, log archives and crash dumps. It keeps them to be looked at. */
import { randomUUID } from 'node:crypto'
import { RawAnswer, Refusal, type CloudRequest, type CloudService, type Routes } from './service.ts'

const NO_FILE = 10_002

interface Report {
  id: string
  code: string
  /** As the program sent it. */
  form: unknown
  /** The address of the log archive, once it has come. */
  log?: string
}

export class FeedbackService implements CloudService {
  readonly reports: Report[] = []
  /** By the path at which each is served. */
  readonly files = new Map<string, File>()

  readonly routes: Routes = {
    '/dict/single': () => [
      { id: 6, name: 'Mirroring' },
      { id: 7, name: 'Connection' },
    ],
    '/feedback/upload/pic': async (request) => this.keep(request, await formOf(request)),
    '/feedback/add/new': ({ body }) => {
      const receipt = { code: randomUUID().slice(0, 6), id: randomUUID() }
      this.reports.push({ ...receipt, form: body })
      return receipt
    },
    '/feedback/upload/log': async (request) => {
      const form = await formOf(request)
      const report = this.reports.find(({ id }) => id === form.get('id'))
      if (report) report.log = this.keep(request, form).url
    },
    '/feedback/upload/dump': () => undefined,
    '/feedback/files/*': async ({ path }) => {
      const file = this.files.get(path)
      if (!file) return new RawAnswer({ status: 404 })
      return new RawAnswer({ body: await file.bytes(), headers: { 'content-type': file.type } })
    },
  }

  readonly commands = { feedback: () => this.reports }

  private keep({ headers }: CloudRequest, form: FormData) {
    const file = form.get('file')
    if (!(file instanceof File)) throw new Refusal(NO_FILE, 'no file')
    const path = `/feedback/files/${randomUUID()}`
    this.files.set(path, file)
    return { url: `http://${headers.host}${path}`, size: file.size / 1024 }
  }
}

function formOf({ bytes, headers }: CloudRequest): Promise<FormData> {
  return new Response(new Uint8Array(bytes), { headers: { 'content-type': headers['content-type'] ?? '' } }).formData()
}
