/** `MaskEntities`: the kinds of personal data that can be found in a parameter. */

const ID_CARD = /[1-9]\d{5}[1-9]\d{3}(?:0\d|1[0-2])(?:[0-2]\d|3[01])\d{3}[\dX]/g

const MOBILE_PREFIXES = [
  /[38]\d{3}/,
  /[579][0-35-9]\d{2}/,
  /74(?:[09]\d|1[0-2])/,
  /6[2567]\d{2}/,
  /4(?:(?:10|4[01])\d{3}|[68]\d{4}|[579]\d{2})/,
]
const MOBILE = String.raw`(?:\+?86)?1(?:${MOBILE_PREFIXES.map(({ source }) => source).join('|')})\d{6}`
const LANDLINE = String.raw`0\d{2}-?\d{8}|0\d{3}-?\d{7}`

/** Longer names come first, since nothing tests where a name ends. */
const TOP_LEVEL_DOMAINS =
  `aero arpa asia biz cat com coop edu gov info int jobs mil mobi museum name net org pro tel travel
  a[cdefgilmnoqrstuwxz] b[abdefghijmnorstvwyz] c[acdfghiklmnoruvxyz] d[ejkmoz] e[cegrstu] f[ijkmor]
  g[abdefghilmnpqrstuwy] h[kmnrtu] i[delmnoqrst] j[emop] k[eghimnprwyz] l[abcikrstuvy] m[acdeghklmnopqrstuvwxyz]
  n[acefgilopruz] om p[aefghklmnrstwy] qa r[eosuw] s[abcdeghijklmnortuvyz] t[cdfghjklmnoprtvwz] u[agksyz] v[aceginu]
  w[fs] y[etu] z[amw]`.split(/\s+/)

const LETTER = String.raw`a-zA-Z0-9\u00A0-\uD7FF\uF900-\uFDCF\uFDF0-\uFFEF`
const ESCAPED = '%[a-fA-F0-9]{2}'
const USER_CHARACTER = String.raw`(?:[\w$.+!*'(),;?&=-]|${ESCAPED})`
const SCHEME = `(?:[hH]ttps?|[rR]tsp)://(?:${USER_CHARACTER}{1,64}(?::${USER_CHARACTER}{1,25})?@)?`
const NAMED_HOST = String.raw`(?:[${LETTER}][${LETTER}-]{0,64}\.)+(?:${TOP_LEVEL_DOMAINS.join('|')})`
const OCTET = String.raw`(?:25[0-5]|2[0-4]\d|[01]\d{2}|[1-9]\d|\d)`
const IPV4 = String.raw`${OCTET}(?:\.${OCTET}){3}`
const PATH = `/(?:[${LETTER};/?:@&=#~.+!*'(),_-]|${ESCAPED})*`
const WEB_URL = String.raw`(?:${SCHEME})?(?:${NAMED_HOST}|${IPV4})(?::\d{1,5})?(?:${PATH})?`

/** By priority, highest first. An entity without a pattern may be named in a rule, and changes nothing. */
export const MaskEntities: Record<string, RegExp | undefined> = {
  idCard: ID_CARD,
  address: undefined,
  salary: undefined,
  creditCard: /\d{19}|\d{16}/g,
  phoneNum: new RegExp(`${MOBILE}|${LANDLINE}`, 'g'),
  email: /(?<![\w-])[\w-]+@[\w-]+(?:\.[\w-]+)+/g,
  url: new RegExp(WEB_URL, 'g'),
  name: undefined,
}
