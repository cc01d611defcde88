/** The feeds of the program's own releases. They name the running version until they are told to offer a newer one. */
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import manifest from '../../package.json' with { type: 'json' }
import { RawAnswer, type CloudService, type Routes } from './service.ts'

const OFFERS = ['none', 'optional', 'forced', 'damaged'] as const
export type Offer = (typeof OFFERS)[number]

const NEWER_VERSION = `${Number.parseInt(manifest.version) + 1}.0.0`
const INSTALLER_BYTES = 3 * 1024 * 1024
const NOTES = {
  en_US: 'Connects faster\nMirrors more smoothly',
  zh_CN: '连接更快\n投屏更流畅',
  ar_EG: 'اتصال أسرع\nانعكاس أكثر سلاسة',
}

const offerNamed = (name: string) => OFFERS.find((known) => known === name)

export class UpdateFeed implements CloudService {
  /** "damaged" is an optional release whose installer doesn't have the announced digest. */
  offer: Offer = 'none'
  /** The same in every run. Where the elevation program is a stand-in too, nothing runs it. */
  readonly installer = Buffer.alloc(INSTALLER_BYTES, 'Not a real installer. ')
  private offerFile?: string

  readonly routes: Routes = {
    '/version/upgrade/detail/*': ({ path }) => {
      if (path.endsWith('/latest.json')) return new RawAnswer({ body: this.release(path.includes('/mac/')) })
      return new RawAnswer({ body: this.offer === 'damaged' ? Buffer.alloc(INSTALLER_BYTES) : this.installer })
    },
  }

  readonly commands = {
    /** `release forced`: what the next check finds. */
    release: (name = '') => {
      const offer = offerNamed(name)
      if (!offer) throw new Error(`Releases: ${OFFERS.join(', ')}`)
      this.offer = offer
      if (this.offerFile) writeFileSync(this.offerFile, offer)
    },
  }

  /** The stand-in ends with the program, whose next start installs a postponed update only if it is still offered. */
  keepOfferIn(file: string) {
    this.offerFile = file
    if (existsSync(file)) this.offer = offerNamed(readFileSync(file, 'utf8')) ?? 'none'
  }

  release(isMac = false) {
    const version = this.offer === 'none' ? manifest.version : NEWER_VERSION
    return {
      version,
      upgradeWay: this.offer === 'forced' ? 2 : 1,
      files: { size: INSTALLER_BYTES },
      releaseNotes: JSON.stringify(NOTES),
      path: isMac ? `Tolvane-${version}-mac.zip` : `Tolvane-Setup-${version}.exe`,
      sha512: createHash('sha512').update(this.installer).digest('base64'),
    }
  }
}
