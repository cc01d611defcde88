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
  /** In the international build this is JSON: an object from language to text. */
  releaseNotes: string
  /** The installer's path, once it is downloaded. */
  downloadedFile?: string
}

export interface UpdateOffer {
  /** Whether there is an update at all. */
  test?: boolean
  info: UpdateInfo
}
