/**
 * What the commands of Windows and macOS would print, for machines that have none of them, and for tests that need a
 * certain answer.
 */
import os from 'node:os'
import { facts, isRealSystem } from './facts'

type Reply = string | Error | ((args: string[]) => string | Error)

const missing = (program: string) => Object.assign(new Error(`spawn ${program} ENOENT`), { code: 'ENOENT' })

const wmic: Record<string, string> = {
  'computersystem get manufacturer': 'Manufacturer\r\r\nGeneric\r\r\n',
  'computersystem get model': 'Model\r\r\nDesktop PC\r\r\n',
  'path win32_VideoController get name': 'Name\r\r\nStandard VGA\r\r\n',
  'csproduct get UUID': 'UUID\r\r\n4C4C4544-0000-2010-8020-80C04F202020\r\r\n',
  'logicaldisk get caption': 'Caption\r\r\nC:\r\r\n',
  'cpu get architecture': 'Architecture\r\r\n9\r\r\n',
  'os get Caption': 'Caption\r\r\nMicrosoft Windows 10 Pro\r\r\n',
}

/** The registry holds only the user's country, which is that of this machine's locale. */
function reg([verb, key]: string[]) {
  const country = new Intl.Locale(navigator.language).region
  return verb === 'query' && key?.endsWith('International\\Geo') && country
    ? `\r\n${key}\r\n    Name    REG_SZ    ${country}\r\n`
    : new Error('ERROR: The system was unable to find the specified registry key or value.')
}

const systemCommands: Record<string, Reply> = {
  wmic: (args) => wmic[args.join(' ')] ?? '',
  cmd: (args) => (args.join(' ') === '/c hostname' ? `${os.hostname()}\r\n` : ''),
  reg,
  powershell: '',
  sc: new Error('[SC] EnumQueryServicesStatus:OpenService FAILED 1060'),
  net: new Error('The service name is invalid.'),
  tasklist: 'INFO: No tasks are running which match the specified criteria.\r\n',
  scutil: `${os.hostname()}\n`,
  sysctl: 'hw.model: Mac14,2\n',
  system_profiler: 'Graphics/Displays:\n\n    Apple M2:\n\n      Chipset Model: Apple M2\n',
  ioreg: '    "IOPlatformSerialNumber" = "C02000000000"\n',
  launchctl: '',
  osascript: '',
  defaults: '',
}

const forTests = new Map<string, Reply>()

/** For tests: the program gets this answer, whatever the system, until the returned function is called. */
export function answerCommand(program: string, reply: Reply): () => void {
  forTests.set(nameOf(program), reply)
  return () => forTests.delete(nameOf(program))
}

/** The recorded answer to a command; undefined when the command is really to be run. */
export function recordedAnswer(program: string, args: string[]): string | Error | undefined {
  const name = nameOf(program)
  const reply = forTests.get(name) ?? (isRealSystem() ? undefined : systemCommands[name])
  if (reply === undefined) return undefined
  if (facts.platform === 'darwin' && name === 'wmic') return missing(name)
  return typeof reply === 'function' ? reply(args) : reply
}

const nameOf = (program: string) =>
  program
    .split(/[\\/]/)
    .at(-1)!
    .replace(/\.exe$/i, '')
    .toLowerCase()
