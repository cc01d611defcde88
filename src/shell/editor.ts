/** The start of the note editor's stand-alone page. */
import '@/data/files/file-manager'
import { openEditorPage } from '@/editor-plugins/page'
import '@/notes/services/resource-lookups'
import { preparePage } from './start/page-globals'

preparePage()
await openEditorPage()
