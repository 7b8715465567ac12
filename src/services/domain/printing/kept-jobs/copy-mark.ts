import { KITCHEN_COMMANDS, textSize } from '../layouts/commands'

const { INIT, ALIGN_CENTER, BOLD_ON, PARTIAL_CUT } = KITCHEN_COMMANDS

/** Twice as high and no wider: it fits on narrow paper too. */
const MARK = `${INIT}${ALIGN_CENTER}${BOLD_ON}${textSize(1, 2)}may be a second copy\n${INIT}\n`

/** On each slip, since they go to different people. */
export const markAsPossibleCopy = (text: string): string =>
  text
    .split(PARTIAL_CUT)
    .map((slip) => (slip.trim() ? MARK + slip : slip))
    .join(PARTIAL_CUT)
