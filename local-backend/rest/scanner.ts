import { RestError } from './errors'

const QUOTED = /"((?:[^"\\]|\\.)*)"/suy
const NAME = /(?:[\p{L}\p{N}_$ ]|-(?!>))+/uy

/** Reads a text from left to right. Patterns must be sticky. */
export class Scanner {
  private position = 0

  constructor(
    private readonly text: string,
    private readonly what: string,
  ) {}

  get isDone(): boolean {
    return this.position === this.text.length
  }

  match(pattern: RegExp): RegExpExecArray | null {
    pattern.lastIndex = this.position
    const found = pattern.exec(this.text)
    if (found) this.position = pattern.lastIndex
    return found
  }

  skip(text: string): boolean {
    const isNext = this.text.startsWith(text, this.position)
    if (isNext) this.position += text.length
    return isNext
  }

  expect(text: string) {
    if (!this.skip(text)) this.fail(`"${text}"`)
  }

  /** A quoted text without its escapes. Null, and nothing is read, when there is none. */
  quoted(): string | null {
    return this.match(QUOTED)?.[1]!.replace(/\\(.)/gsu, '$1') ?? null
  }

  /** An element in quotes must end with them. `"a"b` is read as a plain text. */
  element(plain: RegExp): string {
    const start = this.position
    const quoted = this.quoted()
    if (quoted !== null && (this.isDone || /[,)]/.test(this.text[this.position]!))) return quoted
    this.position = start
    return this.match(plain)?.[0] ?? ''
  }

  name(): string {
    return this.quoted() ?? this.match(NAME)?.[0] ?? this.fail('a name')
  }

  end() {
    if (!this.isDone) this.fail('its end')
  }

  fail(expected: string): never {
    const found = this.isDone ? 'end of input' : `"${this.text[this.position]}"`
    throw new RestError(
      400,
      'PGRST100',
      `"failed to parse ${this.what} (${this.text})" (line 1, column ${this.position + 1})`,
      `unexpected ${found} expecting ${expected}`,
    )
  }
}
