/**
 * The small picture of the logged-in user, kept as a file. The account feature stands above this folder and hands in
 * the one who keeps it.
 */
export interface AvatarKeeper {
  /** Fetches the picture in the background; a later notice on the event bus says that it is there. */
  Download(address: string): unknown
  /** The file's path; empty when its folder had to be created first. */
  getSmallAvatarPath(): string | Promise<string>
}

export let avatarKeeper: AvatarKeeper = { Download() {}, getSmallAvatarPath: () => '' }

export function useAvatarKeeper(keeper: AvatarKeeper) {
  avatarKeeper = keeper
}
