/** The version of the editor's files: the engine, its plug-ins and their styles. */
export const editorAssetVersion = { version: 202401251545 } as const
