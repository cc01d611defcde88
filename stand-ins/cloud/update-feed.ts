/** The feeds of the program's own releases. They name the running version until they are told to offer a newer one. */
import { createHash, randomBytes } from 'node:crypto'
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

export class UpdateFeed implements CloudService {
  /** "damaged" is an optional release whose installer doesn't have the announced digest. */
  offer: Offer = 'none'
  /** Noise: where the elevation program is a stand-in too, nothing runs it. */
  readonly installer = randomBytes(INSTALLER_BYTES)

  readonly routes: Routes = {
    '/version/upgrade/detail/*': ({ path }) => {
      if (path.endsWith('/latest.json')) return new RawAnswer({ body: this.release(path.includes('/mac/')) })
      return new RawAnswer({ body: this.offer === 'damaged' ? Buffer.alloc(INSTALLER_BYTES) : this.installer })
    },
  }

  readonly commands = {
    /** `release forced`: what the next check finds. */
    release: (name = '') => {
      const offer = OFFERS.find((known) => known === name)
      if (!offer) throw new Error(`Releases: ${OFFERS.join(', ')}`)
      this.offer = offer
    },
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
