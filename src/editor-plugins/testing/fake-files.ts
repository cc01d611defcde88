/** A `FileManager` that keeps its files in memory, and that a test can hold up or make fail. */
import type { FileProbe } from './common/probe'

type Finish = { onFinish(result: object): void }

const stored = new Map<string, File>()
const addresses = new Map<string, string>()
/**
 * Undefined while transfers end by themselves. A list, even an empty one, makes `store` wait,
 * which is why `hold` sets `[]`.
 */
let held: (() => void)[] | undefined

const files: FileProbe = {
  resources: {},
  opened: [],
  downloads: [],
  progressCalls: 0,
  hold: () => void (held = []),
  release() {
    const waiting = held ?? []
    // Cleared before the waiting ones are called, so that a transfer which starts from here on
    // takes the timer instead of a list that nothing will empty.
    held = undefined
    for (const finish of waiting) finish()
  },
  reset() {
    // The promises are resolved here, but `store` goes on only after this function has returned.
    // Transfers that waited therefore see the cleared `failure` and can still succeed. The maps of
    // stored files stay filled.
    files.release()
    Object.assign(files, { resources: {}, opened: [], downloads: [], progressCalls: 0, failure: undefined })
  },
}

async function store(file: File | undefined, { onFinish }: Finish) {
  await new Promise<void>((resolve) => (held ? held.push(resolve) : setTimeout(resolve)))
  // A failure that the test has set wins over a missing file, which ends as `downloadFail`.
  if (files.failure || !file) return onFinish(files.failure ?? { status: 'downloadFail' })
  // Nothing is ever taken out of the map, so its size gives a fresh id: `m0`, then `m1`.
  const metaId = `m${stored.size}`
  stored.set(metaId, file)
  addresses.set(metaId, URL.createObjectURL(file))
  onFinish({ status: 'success', metaId, domain: 'memory', fileSize: file.size, fileName: file.name, file })
}

const queue = <Options>(run: (options: Options & Finish) => unknown) =>
  class {
    constructor(private readonly options: Options & Finish) {}
    start = () => run(this.options)
  }

async function download(address: string) {
  const data = await (await fetch(address)).blob()
  // The file's ending comes from its type: `image/png` gives `TF_1.png`.
  return new File([data], `TF_1.${data.type.split('/')[1]}`, { type: data.type })
}

const byName = () => Object.entries(files.resources)

const FileManager = {
  IS_WEB: false,
  FileUpload: queue<{ files: File[] }>((options) => store(options.files[0], options)),
  CopyFile: queue<{ metaInfos: { metaId: string }[] }>((options) =>
    store(stored.get(options.metaInfos[0]!.metaId), options),
  ),
  TransformFile: queue<{ srcs: string[] }>(async (options) => store(await download(options.srcs[0]!), options)),
  DownloadFile: queue<{ metaInfos: object[] }>(({ metaInfos, onFinish }) => {
    // The request is noted even if it then fails, and it is answered at once, also between `hold`
    // and `release`.
    files.downloads.push(...metaInfos)
    onFinish(files.failure ?? { status: 'success' })
  }),
  // A file that was never stored has an address, as one that is missing on the disk does.
  getPeviewUrl: async (metaId: string) => ({ origin: addresses.get(metaId) ?? `blob:missing-${metaId}`, thumb: '' }),
  getResourceFileNameToGuidMap: () => Object.fromEntries(byName().map(([name]) => [name, `guid-${name}`])),
  getResourceMap: () => Object.fromEntries(byName().map(([name, metaId]) => [`guid-${name}`, { metaId }])),
  recoverFile: (guids: string[], text: string) => files.opened.push(`recover ${text} ${guids.length}`),
  onUploadProgress: () => files.progressCalls++,
}

async function hybridBridgeAsync(_name: string, { filePath }: { filePath: string }) {
  files.opened.push(filePath)
  return { err: 'no program' }
}

Object.assign(globalThis, { files, FileManager, hybridBridgeAsync })
