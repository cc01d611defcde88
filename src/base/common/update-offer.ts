/** An update of the program, as the main process tells pages about it. */

export enum UpgradeWay {
  OPTIONAL = 1,
  /** The program can't be used without it. */
  FORCED = 2,
}

export interface UpdateInfo {
  version: string
  upgradeWay: UpgradeWay
  /** In bytes. */
  files: { size: number }
  /** The international build's are JSON text: a record from language to text. */
  releaseNotes: string
  /** Its path, once it is there. */
  downloadedFile?: string
}

export interface UpdateOffer {
  /** Whether there is an update at all. */
  test?: boolean
  info: UpdateInfo
}
