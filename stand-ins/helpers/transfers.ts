/** The file bridge's client as it reports files that went between a device and the computer. */
import { mkdir, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { Commands } from '../control-route.ts'
import type { StandInHelper } from '../helper-program.ts'

const DEVICE = 'Stand-in T1'
const CONTENT = 'A file from the stand-in phone.\n'.repeat(48)
const MINUTE_MS = 60_000

export function transferCommands(helper: StandInHelper, folder: string): Commands {
  const record = (fileName: string, fields: object) => ({
    fileName,
    originName: fileName,
    ts: Date.now(),
    fileSize: CONTENT.length,
    from: DEVICE,
    to: 'pc',
    status: 0,
    savePath: '',
    ...fields,
  })
  const report = (records: object[]) => helper.send('fileTransferRecord', records)

  return {
    /** `receive NAME DEVICE`: the file is really written. */
    async receive(name = 'report.txt', from = DEVICE) {
      const savePath = join(folder, basename(name))
      await mkdir(folder, { recursive: true })
      await writeFile(savePath, CONTENT)
      report([record(name, { from, savePath })])
      return savePath
    },
    'fail-to-receive': (name = 'report.txt', from = DEVICE) => report([record(name, { from, status: 1 })]),
    deliver: (name = 'report.txt', to = DEVICE) => report([record(name, { from: 'pc', to })]),
    /** One received file for each of the last minutes. None of them is on the disk. */
    flood(count = '10000') {
      const at = (index: number) => ({ ts: Date.now() - index * MINUTE_MS, savePath: join(folder, `${index}.jpg`) })
      report(Array.from({ length: Number(count) }, (_, index) => record(`IMG_${index}.jpg`, at(index))))
    },
  }
}
