/** The pages of the web client, each the first part of its routes. */
const names = [
  'index login loginform wxlogin pwd welcome ddcode main app show pshow scshow partshow menu menu1 mywork',
  'settings err pop usertmpshow pan map buflow mailbox mailwrite myrec mysent mydraft mydel mailset mailtemp',
  'sendinfo designs mainformset formdesign index1 pdesign partdesign scdesign help usertmp entity css codeaudit',
  'workflow buflow1 srvrule etl taskflow',
] as const

type WordOf<Text> = Text extends `${infer First} ${infer Others}` ? First | WordOf<Others> : Text
export type ClientPage = WordOf<(typeof names)[number]>

export const clientPages: ReadonlySet<string> = new Set(names.join(' ').split(' '))
