/** Takes the tokens and cipher keys that phones and helper programs exchange out of a log line. */

/** The first group is the quote: a frame carries JSON inside JSON strings, where backslashes come before it. */
const SECRET_FIELD = /(?<!\\)(\\*")(token|key|iv)\1:\1(?!\1).+?(?:(?<!\\)\1|$)/gs

/** The line may have been cut off in the middle of a value. */
export const withoutKeys = (line: string) => line.replace(SECRET_FIELD, '$1$2$1:$1***$1')
