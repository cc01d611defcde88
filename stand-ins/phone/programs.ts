/** The programs on the phone that are run over adb. */
import type { StandInPhone } from '../phone.ts'

/**
 * A program gets the words after its name and the text piped into it, and returns all that it
 * prints. There is no exit code, so a failure shows only in that text.
 */
type Program = (phone: StandInPhone, words: string[], input: string) => string

const COMPANION = 'com.quor.tessfin'

const programs: Record<string, Program> = {
  // With a name it prints the bare value, and an unset property gives an empty line. Without one
  // it lists every property in brackets.
  getprop: ({ facts }, [name]) =>
    name
      ? `${facts.properties[name] ?? ''}\n`
      : Object.entries(facts.properties)
          .map(([key, value]) => `[${key}]: [${value}]\n`)
          .join(''),

  // The last word is the pattern, matched as plain text, so options before it have no effect. The
  // empty piece after a final newline is dropped unless the pattern is empty.
  grep: (_phone, words, input) =>
    input
      .split('\n')
      .filter((line) => line.includes(words.at(-1)!))
      .map((line) => `${line}\n`)
      .join(''),

  echo: (_phone, words) => `${words.join(' ')}\n`,

  pm: (phone, [action, ...words]) => {
    if (action === 'install') return install(phone, words)
    return phone.behaviour.companionInstalled && words[0] === COMPANION
      ? `package:/data/app/${COMPANION}/base.apk\n`
      : ''
  },

  am: (phone, [action = '', ...words]) => {
    const { activityError, serviceError, needsForeground } = phone.behaviour
    // Starting an activity ends here, so `phone.portal` keeps what the last service start gave it.
    if (!action.includes('service')) return started('Intent { }', activityError)
    const given = extras(words)
    // `serviceError` wins over the foreground check. That check goes by truthiness: `--ei
    // foreground 0` gives the number 0 and fails, while `--es foreground 0` gives the text "0" and
    // passes.
    const error = serviceError || (needsForeground && !given.foreground ? 'app is in background' : '')
    if (!error) phone.portal = given
    return started('service: Intent { }', error)
  },

  dumpsys: ({ behaviour, facts }, [service]) =>
    service === 'window'
      ? `  mIsShowing=${behaviour.screenLocked}\n  mShowingDream=false\n`
      : `  enabled: true\n  address: ${facts.baseInfo.bleId}\n`,

  ip: ({ host }) => `    inet ${host}/24 brd 192.168.1.255 scope global wlan0\n`,

  rm: ({ facts }, words) => {
    facts.files.delete(words.at(-1)!)
    return ''
  },

  monkey: () => 'Events injected: 1\n',
}

const started = (what: string, error: string) => `Starting: ${what}\n${error && `Error: ${error}\n`}`

export function runProgram(phone: StandInPhone, [name = '', ...words]: string[], input: string): string {
  // Without the own-property check a name such as `toString` would find an inherited function
  // instead of being reported as not found.
  const program = Object.hasOwn(programs, name) ? programs[name] : undefined
  return program ? program(phone, words, input) : `/system/bin/sh: ${name}: inaccessible or not found\n`
}

function install({ facts, behaviour, installed }: StandInPhone, words: string[]): string {
  const file = facts.files.get(words.at(-1)!)
  if (!file) return 'Failure [INSTALL_PARSE_FAILED_NOT_APK]\n'
  // The switch is joined to its value in one word of exactly ten characters: "-V" and eight more.
  // Case counts, so a "-v" word doesn't satisfy "-V".
  const isAllowed = words.some((word) => word.length === 10 && word.startsWith(behaviour.installSwitch))
  if (behaviour.installSwitch && !isAllowed) return 'Failure [INSTALL_FAILED_USER_RESTRICTED]\n'
  behaviour.companionInstalled = true
  installed.push(file.length)
  return 'Success\n'
}

/** The extras of an intent: `--es key text` and `--ei key number`. */
function extras(words: string[]): Record<string, string | number> {
  const found: Record<string, string | number> = {}
  for (let at = 0; at < words.length; at++) {
    const kind = words[at]
    if (kind !== '--es' && kind !== '--ei') continue
    // Key and value are consumed here, so a value that looks like a flag isn't read as one. `--es
    // name x --ei port 7` gives `{ name: 'x', port: 7 }`; a missing last value becomes '' or 0.
    const key = words[++at]!
    const value = words[++at] ?? ''
    found[key] = kind === '--ei' ? Number(value) : value
  }
  return found
}
