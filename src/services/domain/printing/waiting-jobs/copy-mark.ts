import { KITCHEN_COMMANDS, textSize } from '../layouts/commands'
import { printable } from '../printable-text'

const { INIT, ALIGN_CENTER, BOLD_ON, PARTIAL_CUT } = KITCHEN_COMMANDS

/** Twice as high and no wider: it fits on narrow paper too. */
const markOf = (lines: readonly string[]) =>
  `${INIT}${ALIGN_CENTER}${BOLD_ON}${textSize(1, 2)}${lines.map(printable).join('\n')}\n${INIT}\n`

/** On each slip, since they go to different people. */
export const markSlips = (text: string, lines: readonly string[]): string =>
  text
    .split(PARTIAL_CUT)
    .map((slip) => (slip.trim() ? markOf(lines) + slip : slip))
    .join(PARTIAL_CUT)

export const POSSIBLE_COPY = 'may be a second copy'

export const markAsPossibleCopy = (text: string): string => markSlips(text, [POSSIBLE_COPY])
