export interface Mail {
  to: string
  subject: string
  html: string
  text: string
}

/** What a function gets from its host: the hosted project or the local backend. */
export interface FunctionEnvironment {
  supabaseUrl: string
  anonKey: string
  serviceRoleKey: string
  sendMail(mail: Mail): Promise<void>
}
