/** The native helper programs by their file name: under which path and id each registers, as its arguments say. */
export interface HelperStart {
  path: string
  hashId: string
}

interface PlayedProgram {
  /** Where `control.ts` reaches it. */
  controlPort: number
  /** Nothing when it is run in another way than as a helper. */
  start(args: string[]): HelperStart | undefined
}

const after = (args: string[], option: string) => args[args.indexOf(option) + 1] ?? ''

/** From an address such as `/backup?hashId=x`, which may stand in quotes. */
function fromAddress(text = ''): HelperStart | undefined {
  const [, path, hashId] = /(\/\w+)\?hashId=([^"]*)/.exec(text) ?? []
  return path && hashId ? { path, hashId: decodeURIComponent(hashId) } : undefined
}

const at =
  (path: string, position: number): PlayedProgram['start'] =>
  (args) =>
    args[position] ? { path, hashId: args[position] } : undefined

const example: PlayedProgram = { controlPort: 19210, start: at('/example', 0) }
const mirroring: PlayedProgram = { controlPort: 19211, start: at('/quorScreen', 13) }
const relay: PlayedProgram = { controlPort: 19212, start: (args) => fromAddress(after(args, '--url')) }
const remoteControl: PlayedProgram = { controlPort: 19213, start: at('/remoteControl', 0) }
const fileServer: PlayedProgram = {
  controlPort: 19214,
  start: (args) => ({ path: '/xdfsServer', hashId: after(args, '--appID') }),
}
const fileClient: PlayedProgram = {
  controlPort: 19215,
  start: (args) => ({ path: '/xdfsClient', hashId: after(args, '--appID') }),
}
const fileProgress: PlayedProgram = { controlPort: 19216, start: at('/tindrel', 3) }
const backup: PlayedProgram = {
  controlPort: 19217,
  start: (args) => fromAddress(args.find((arg) => arg.startsWith('--uri='))),
}
const screenCapture: PlayedProgram = { controlPort: 19218, start: at('/brolanesc', 0) }

/** In lower case, without ".exe"; two names where Windows and macOS differ. */
export const helperPrograms: Record<string, PlayedProgram> = {
  example,
  lumaro: mirroring,
  quorscreen: mirroring,
  vuzuvedod: relay,
  rorevidovuv: remoteControl,
  xdfsserver: fileServer,
  xdfs: fileClient,
  tindrel: fileProgress,
  osmerin: fileProgress,
  quorbackup: backup,
  quorscreencapture: screenCapture,
}
