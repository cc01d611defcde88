/** The browser and the operating system, named as the analytics service expects them. */

interface Product {
  name: string
  version?: string | null
}

/** The first match counts. */
const SYSTEMS: [name: string, foundBy: RegExp][] = [
  ['Windows 10', /Windows 10.0|Windows NT 10.0/],
  ['Windows 8.1', /Windows 8.1|Windows NT 6.3/],
  ['Windows 8', /Windows 8|Windows NT 6.2/],
  ['Windows 7', /Windows 7|Windows NT 6.1/],
  ['Windows Vista', /Windows NT 6.0/],
  ['Windows Server 2003', /Windows NT 5.2/],
  ['Windows XP', /Windows NT 5.1|Windows XP/],
  ['Windows 2000', /Windows NT 5.0|Windows 2000/],
  ['Windows ME', /Win 9x 4.90|Windows ME/],
  ['Windows 98', /Windows 98|Win98/],
  ['Windows 95', /Windows 95|Win95|Windows_95/],
  ['Windows NT 4.0', /WinNT|Windows NT/],
  ['Windows CE', /Windows CE/],
  ['Windows 3.11', /Win16/],
  ['Android', /Android/],
  ['Open BSD', /OpenBSD/],
  ['Sun OS', /SunOS/],
  ['Chrome OS', /CrOS/],
  ['Linux', /Linux|X11/],
  ['iOS', /iPhone|iPad|iPod/],
  ['Mac OS X', /Mac OS X/],
  ['Mac OS', /MacPPC|MacIntel|Mac_PowerPC|Macintosh/],
  ['QNX', /QNX/],
  ['UNIX', /UNIX/],
  ['BeOS', /BeOS/],
  ['OS/2', /OS\/2/],
  ['Search Bot', /nuhk|Googlebot|Yammybot|Openbot|Slurp|MSNBot|Ask Jeeves\/Teoma|ia_archiver/],
]

type Agent = Pick<Navigator, 'userAgent' | 'appName' | 'appVersion'>

export function getBrowser({ userAgent, appName, appVersion }: Agent = navigator): Product {
  const found = /(opera|chrome|safari|firefox|msie|trident(?=\/))\/?\s*(\d+)/i.exec(userAgent)
  const [, name = appName, version = appVersion] = found ?? []
  if (name.toLowerCase() === 'trident') return { name: 'IE', version: /\brv[ :]+(\d+)/.exec(userAgent)?.[1] ?? '' }
  const disguised = name === 'Chrome' && /\bOPR|Edge\/(\d+)/.exec(userAgent)
  if (disguised) return { name: 'Opera', version: disguised[1] }
  return { name, version: /version\/(\d+)/i.exec(userAgent)?.[1] ?? version }
}

export function getOSInfo({ userAgent, appVersion }: Agent = navigator): Product {
  const name = SYSTEMS.find(([, foundBy]) => foundBy.test(userAgent))?.[0] ?? '-'
  if (name.startsWith('Windows ')) return { name: 'Windows', version: name.slice('Windows '.length) }
  switch (name) {
    case 'Mac OS X':
      return { name, version: /Mac OS X[ _/-](\d+[._-]\d+(?:[._-]\d+)?)/i.exec(userAgent)?.[1] ?? null }
    case 'Android':
      return { name, version: /Android ([\d._]+)/.exec(userAgent)?.[1] ?? null }
    case 'iOS': {
      const found = /OS (\d+)_(\d+)(?:_(\d+))?/.exec(appVersion)
      return { name, version: found && `${found[1]}.${found[2]}.${found[3] ?? 0}` }
    }
    default:
      return { name, version: '-' }
  }
}
