/** The files that go with a feedback. Each is uploaded as soon as it is chosen. */
import { computed, ref } from 'vue'
import { t } from '@/base/texts'
import { splitName } from '@/data/files/common/file-names'
import { $message } from '@/ui-kit/feedback/message'
import { handleHttpFiveCodeErr } from './failure'
import { feedbackApi, type StoredAttachment } from './feedback-api'

const MAX_ATTACHMENTS = 5
/**
 * A file of exactly 52,428,800 bytes still passes, because the comparisons below are strict.
 */
const MAX_BYTES = 50 * 1024 * 1024

export const ACCEPTED_TYPES =
  'image/jpg,image/jpeg,image/png,image/gif, video/mp4, video/avi, video/quicktime, video/x-flv, application/x-zip-compressed'

export interface Attachment extends StoredAttachment {
  name: string
  /** A long name is cut short before its extension. */
  subName: { preName: string; suffix: string }
}

/**
 * The size comes in kilobytes and is rounded up: 0.3 gives "1kb", 1024 gives "1m" and 1025 gives
 * "2m".
 */
export function sizeText({ size }: StoredAttachment) {
  return size >= 1024 ? `${Math.ceil(size / 1024)}m` : `${Math.ceil(size)}kb`
}

export function useAttachments() {
  const attachments = ref<Attachment[]>([])
  const loading = ref(false)
  const isFull = computed(() => attachments.value.length >= MAX_ATTACHMENTS)

  async function handleSelectImage(files: File[]) {
    loading.value = true
    try {
      await upload(files)
    } finally {
      loading.value = false
    }
  }

  // Uploads one file after the other, so that `isFull` already counts the earlier files of the
  // same choice when the next one is looked at.
  async function upload(files: File[]) {
    let hasFailed = false
    for (const file of files) {
      // Leaves the whole method, so the size warning at its end isn't shown on top of this one.
      if (isFull.value) return void $message.warning(t('config.expand-attach-limit'))
      // Takes up no place among the five; the warning for it comes once, after the loop.
      if (file.size > MAX_BYTES) continue
      try {
        const stored = await feedbackApi.uploadAttach(file)
        const { base: preName, extension: suffix } = splitName(file.name)
        attachments.value.push({ ...stored, name: file.name, subName: { preName, suffix } })
      } catch (error) {
        // Only the first failure of a choice is shown. The files after it are still tried.
        if (!hasFailed) handleHttpFiveCodeErr(error)
        hasFailed = true
      }
    }
    if (files.some(({ size }) => size > MAX_BYTES)) $message.warning(t('config.attach-limit-size'))
  }

  return { attachments, loading, isFull, handleSelectImage }
}
