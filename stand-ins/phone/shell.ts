/** The phone's command shell: quoting, lists, pipes and substitution as a real one, and the few commands that matter. */

export type Run = (words: string[], input: string) => string

/** Runs a command line and gives its output. Every command goes through `run` as the words that the shell made of it. */
export function runLine(line: string, run: Run): string {
  let at = 0
  let output = ''
  let piped = ''
  let words: string[] = []
  let word: string | undefined

  const endWord = () => {
    if (word !== undefined) words.push(word)
    word = undefined
  }
  const endCommand = (isPiped: boolean) => {
    endWord()
    const result = words.length ? run(words, piped) : ''
    piped = isPiped ? result : ''
    if (!isPiped) output += result
    words = []
  }
  /** The text up to the closing mark, which may itself hold substitutions. */
  const inner = (close: string) => {
    const start = at
    while (at < line.length && line[at] !== close) at += line[at] === '\\' ? 2 : 1
    return line.slice(start, at++)
  }
  const substitute = (mark: string): string | undefined => {
    if (mark === '`') return runLine(inner('`'), run).trimEnd()
    if (mark !== '$' || line[at] !== '(') return undefined
    at++
    return runLine(inner(')'), run).trimEnd()
  }

  while (at < line.length) {
    const char = line[at++]!
    const substituted = substitute(char)
    if (substituted !== undefined) word = (word ?? '') + substituted
    else if (char === '\\') word = (word ?? '') + (line[at++] ?? '')
    else if (char === "'") {
      const end = line.indexOf("'", at)
      if (end < 0) return `${output}sh: no closing quote\n`
      word = (word ?? '') + line.slice(at, end)
      at = end + 1
    } else if (char === '"') {
      word ??= ''
      while (at < line.length && line[at] !== '"') {
        const quoted = line[at++]!
        word += substitute(quoted) ?? (quoted === '\\' ? (line[at++] ?? '') : quoted)
      }
      at++
    } else if (/\s/.test(char) && char !== '\n') endWord()
    else if (char === '|' && line[at] !== '|') endCommand(true)
    else if (/[;&|\n]/.test(char)) endCommand(false)
    else word = (word ?? '') + char
  }
  endCommand(false)
  return output
}
