/** The numbers on which the computer and the phone meet: ports, addresses of local services, version limits. */
import { PORTS } from '@/base/common/ports'

export const ConnectionConstants = {
  /** The phone's connection server. The first USB device is reached at the same local port. */
  connectionServerPort: PORTS.phoneConnection,
  mirrorServcerPort: PORTS.phoneMirror,
  /** The file-system bridge and the mouse and keyboard relay, on the phone and on this computer. */
  XDFS_MOBILE_DEVICE_PORT: PORTS.phoneFileBridge,
  RELAY_MOBILE_DEVICE_PORT: PORTS.phoneRelay,
  XDFS_PC_PORT: PORTS.computerFileBridge,
  RELAY_PC_PORT: PORTS.computerRelay,

  /** The local connect service, the local MTP service, and this program's own local server. */
  DUNMERE_SERVER_URL: `http://127.0.0.1:${PORTS.connectService}/`,
  DUNMERE_MTP_URL: `http://127.0.0.1:${PORTS.mtpService}/`,
  BROLANE_SERVER_URL: `http://127.0.0.1:${PORTS.localServer}/`,

  /** Whether an old phone-side app may be asked to upgrade. */
  enbale_upgrade: true,
  UPGRADE: {
    /** Lowest accepted version codes of the phone-side companion app and of the phone's connection base. */
    BROLANE_MIN_VERSION: 20029,
    PELLGRAVE_MIN_VERSION: 2322,
    /** An older connection base can't be upgraded from here and is left as it is. */
    CAN_UPGRADE_PELLGRAVE_MIN_VERSION: 1155,
    /** Companion apps that are accepted although their version code is low. */
    EXCEPTION_VERSION: [47] as readonly number[],
    /** File names in the folder of upgrade packages. */
    BROLANE_UPGRADE_FILEPATH: 'tessfin.apk',
    PELLGRAVE_UPGRADE_FILEPATH: 'pellgrave.apk',
  },
} as const
