/** Reads a video's length, size and date with MediaInfoLib. The page and the main process each keep one analyser. */
import type { MediaInfo, ReadChunkFunc } from 'mediainfo.js'

export interface VideoFacts {
  /** In seconds. */
  duration: number
  width: number
  height: number
  DateTimeOriginal?: string
}

export class VideoAnalyser {
  private readonly create: () => Promise<MediaInfo>
  private library?: MediaInfo
  private last: Promise<unknown> = Promise.resolve()

  /** The library is created with the first video. */
  constructor(create: () => Promise<MediaInfo>) {
    this.create = create
  }

  get isCreated(): boolean {
    return !!this.library
  }

  /** Videos wait their turn: the library refuses a second one while it reads the first. */
  analyse(size: number, read: ReadChunkFunc): Promise<VideoFacts> {
    const facts = this.last.then(() => this.analyseFile(size, read))
    this.last = facts.catch(() => {})
    return facts
  }

  private async analyseFile(size: number, read: ReadChunkFunc): Promise<VideoFacts> {
    this.library ??= await this.create()
    const tracks = (await this.library.analyzeData(size, read)).media?.track ?? []
    const general = tracks.find((track) => track['@type'] === 'General')
    const video = tracks.find((track) => track['@type'] === 'Video')
    return {
      duration: Number(general?.Duration ?? 0),
      width: Number(video?.Width ?? 0),
      height: Number(video?.Height ?? 0),
      DateTimeOriginal: general?.Tagged_Date,
    }
  }
}
