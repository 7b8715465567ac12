/** The hosted project runs functions on Deno, whose own types are not installed here. */
declare const Deno: {
  env: { get(name: string): string | undefined }
  serve(handler: (request: Request) => Promise<Response>): unknown
}
