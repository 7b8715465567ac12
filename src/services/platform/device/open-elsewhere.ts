/** Why the register does not start in a second tab of a browser. */
export const OPEN_ELSEWHERE = 'The register is already open in another tab of this browser'
