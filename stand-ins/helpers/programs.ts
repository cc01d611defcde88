/** The native helper programs by their file name: under which path and id each registers, as its arguments say. */
import { PORTS } from '../../src/base/common/ports.ts'
import type { Commands } from '../control-route.ts'
import type { StandInHelper } from '../helper-program.ts'
import { playMirroring, playRemoteControl } from './mirroring.ts'
import { playRelay } from './relay.ts'
import { transferCommands } from './transfers.ts'

export interface HelperStart {
  path: string
  hashId: string
}

interface PlayedProgram {
  /** Where `control.ts` reaches it. */
  controlPort: number
  /** Undefined when the program isn't started as a helper. */
  start(args: string[]): HelperStart | undefined
  /** Gives the helper the program's own behaviour, and returns the commands that change it. */
  play?(helper: StandInHelper, args: string[]): Commands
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

const example: PlayedProgram = { controlPort: PORTS.helperStandIns, start: at('/example', 0) }
const mirroring: PlayedProgram = {
  controlPort: PORTS.helperStandIns + 1,
  start: at('/quorScreen', 13),
  play: playMirroring,
}
const relay: PlayedProgram = {
  controlPort: PORTS.helperStandIns + 2,
  start: (args) => fromAddress(after(args, '--url')),
  play: playRelay,
}
const remoteControl: PlayedProgram = {
  controlPort: PORTS.helperStandIns + 3,
  start: at('/remoteControl', 0),
  play: playRemoteControl,
}
const fileServer: PlayedProgram = {
  controlPort: PORTS.helperStandIns + 4,
  start: (args) => ({ path: '/xdfsServer', hashId: after(args, '--appID') }),
}
const fileClient: PlayedProgram = {
  controlPort: PORTS.helperStandIns + 5,
  start: (args) => ({ path: '/xdfsClient', hashId: after(args, '--appID') }),
  play: (helper, args) => transferCommands(helper, after(args, '--des')),
}
const fileProgress: PlayedProgram = { controlPort: PORTS.helperStandIns + 6, start: at('/tindrel', 3) }
const backup: PlayedProgram = {
  controlPort: PORTS.helperStandIns + 7,
  start: (args) => fromAddress(args.find((arg) => arg.startsWith('--uri='))),
}
const screenCapture: PlayedProgram = {
  controlPort: PORTS.helperStandIns + 8,
  // The notes run it as a plain tool, with "true" when their window is hidden.
  start: (args) => (args[0] === 'true' ? undefined : at('/brolanesc', 0)(args)),
}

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
