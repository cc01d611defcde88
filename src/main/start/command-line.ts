/** The switches with which the phone service, a notification's click or the remote-control program start this program. */

/** All command-line switches. */
export interface StartSwitches {
  /** The phone's address. */
  h: string
  /** The phone's name. */
  n: string
  usb: boolean
  seq: number
  /** A CONNECT_MODE. */
  m: string
  /** The phone's id. */
  i: string
  a: boolean
  account: string
  /** A DeviceType. */
  dt: string
  /** The phone has the same account. */
  as: boolean
  /** The notification that the user clicked. */
  pendingintentid: string
  questnotifyurl: string
  source: string
  action: string
}

export function readSwitches(args: string[]): StartSwitches {
  const given = new Map(args.map(splitSwitch))
  const text = (name: string) => given.get(name) ?? ''
  return {
    h: text('h'),
    n: text('n'),
    usb: given.has('usb'),
    seq: sequence(text('seq')),
    m: text('m'),
    i: text('i'),
    a: text('a') !== '',
    account: text('account'),
    dt: text('dt'),
    as: text('as') === '1',
    pendingintentid: text('pendingintentid'),
    questnotifyurl: text('questnotifyurl'),
    source: text('source'),
    action: text('action'),
  }
}

/** Reads the switches that a second start may change. The others keep the first start's values. */
export function readSecondStart(
  args: string[],
): Pick<StartSwitches, 'h' | 'n' | 'usb' | 'seq' | 'pendingintentid' | 'questnotifyurl'> {
  const { h, n, usb, seq, pendingintentid, questnotifyurl } = readSwitches(args)
  return { h, n, usb, seq, pendingintentid, questnotifyurl }
}

/** An address in the value may hold further "=". */
function splitSwitch(arg: string): [string, string] {
  const [, name = '', value = ''] = /^--([^=]+)=?(.*)$/s.exec(arg) ?? []
  return [name, value]
}

function sequence(text: string): number {
  const value = Number.parseInt(text, 10)
  return Number.isNaN(value) ? -1 : value
}
