/** What waits for a user: a mark for each kind, which is another one as soon as something comes, changes or goes. */
export interface Waiting {
  tasks: string
  notices: string
  messages: string
}
