/**
 * `LangList`: the options of the language chooser. It stands apart because the first comparison of texts in a language's
 * own order takes some 20 ms, which no start should wait for.
 */
import { FixedTopLangMap, PendingSortLangMap } from './languages'

export const LangList: readonly { label: string; value: string }[] = [
  ...FixedTopLangMap,
  ...PendingSortLangMap.toSorted((a, b) => a.displayLangName.localeCompare(b.displayLangName)),
].map(({ displayLangName, region }) => ({ label: displayLangName, value: region }))
