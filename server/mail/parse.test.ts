/*
 * Builds mails byte by byte in a temporary folder, lets parseMail read them back and compares the
 * result with what their senders meant. Text travels as strings in which one character stands for
 * one byte, so a single mail can mix encodings; read turns such strings into a file and gathers
 * what the cases compare. The first table holds whole mails with odd structures or wrong
 * declarations, the second puts the same letters into subject, sender, body and file name. Each
 * mail overwrites the same file, so cases have to run one after the other.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, it } from 'vitest'
import { parseMail } from './parse'

const folder = mkdtempSync(join(tmpdir(), 'mailin-'))
// parseMail leaves the attachments it wrote beside the mail, so the folder isn't empty at the end
// and has to go with its contents.
afterAll(() => {
  rmSync(folder, { recursive: true })
})

/** Letters of two bytes, by what they stand for. */
const pairs = new Map<string, string>()
// TextEncoder writes nothing but UTF-8, so the way back to GB is found by decoding pairs of bytes:
// 0xc4 0xe3 gives 你, which is then stored with '\xc4\xe3'.
for (let pair = 0x8140; pair < 0xff00; pair++) {
  const bytes = Buffer.from([pair >> 8, pair & 0xff])
  const letter = new TextDecoder('gb18030').decode(bytes)
  // A pair that is no letter can decode to several characters, which would never match the single
  // letter that gb looks up.
  if (letter.length === 1) pairs.set(letter, bytes.toString('latin1'))
}
/** As older Chinese programs write it, each byte as one character. */
const gb = (text: string) => text.replace(/[^\0-\x7f]/g, (letter) => pairs.get(letter) ?? '?')
/**
 * One character for each byte again: ü becomes the two characters '\xc3\xbc'.
 */
const utf8 = (text: string) => Buffer.from(text).toString('latin1')
/**
 * Without 'latin1' here, characters above 0x7f would be encoded as UTF-8 before they become
 * Base64.
 */
const base64 = (bytes: string) => Buffer.from(bytes, 'latin1').toString('base64')

/**
 * Lines are joined by CRLF, so an item that itself ends in CRLF makes the empty line that closes a
 * head. Tags and blanks are taken out of the content, which lets 'see below' be expected as
 * 'seebelow' whatever markup the parser puts around it.
 */
async function read(...lines: string[]) {
  const path = join(folder, 'mail.eml')
  writeFileSync(path, Buffer.from(lines.join('\r\n'), 'latin1'))
  const { title, senderName, content, files } = await parseMail({ path, folder })
  return {
    title,
    senderName,
    text: content.replace(/<[^>]*>|\s/g, ''),
    files: files.map(({ name }) => name),
    contents: files.map(({ received }) => readFileSync(received, 'latin1')),
  }
}

/**
 * Six letters, twelve bytes in GB. Cutting after five bytes leaves two and a half letters in the
 * first encoded word, so the title comes out right only if the bytes of both words are joined
 * before they are decoded.
 */
const title = '对账单请查收'
const cut = gb(title)

it.each<[string, string[], object]>([
  [
    'GB as the text declares it',
    [
      gb(`Subject: ${title}\r\nFrom: "王芳" <w@kunde.test>`),
      'Content-Type: text/plain; charset=gb2312\r\n',
      gb('镕你好'),
    ],
    { title, senderName: '王芳', text: '镕你好' },
  ],
  [
    'GB without a declaration',
    [gb(`From: 王芳 <w@kunde.test>\r\nSubject: ${title}\r\n\r\n你好`)],
    { title, senderName: '王芳', text: '你好' },
  ],
  [
    'GB that declares itself as UTF-8 or ASCII',
    [
      `Subject: =?utf-8?B?${base64(gb(title))}?=`,
      'Content-Type: multipart/mixed; boundary="=_b"\r\n',
      gb('--=_b\r\nContent-Type: text/plain; charset="utf-8"\r\n\r\n你好'),
      '--=_b\r\nContent-Type: text/plain; charset=us-ascii\r\nContent-Transfer-Encoding: base64\r\n',
      base64(gb('再见')),
      '--=_b--',
    ],
    { title, text: '你好再见' },
  ],
  [
    'file names in all spellings',
    [
      'Content-Type: multipart/mixed; boundary=b\r\n',
      '--b\r\nContent-Type: text/html; charset=x-gbk\r\n\r\n<p>x</p>',
      ...[
        gb('filename="报价单 华东.xlsx"'),
        gb("filename*=gbk''报价单%20华东.xlsx"),
        `filename="=?GB2312?B?${base64(gb('报价单 华东.xlsx'))}?="`,
        utf8('filename="报价单 华东.xlsx"'),
      ].map(
        (name) => `--b\r\nContent-Type: application/x\r\nContent-Disposition: attachment; ${name}\r\n\r\nx`,
      ),
      '--b--',
    ],
    { files: Array<string>(4).fill('报价单 华东.xlsx') },
  ],
  [
    'a named text that is meant to be shown',
    [
      'Content-Type: multipart/mixed; boundary=b\r\n',
      '--b\r\nContent-Type: text/plain\r\n\r\nsee below',
      '--b\r\nContent-Type: text/html\r\nContent-Disposition: inline;\r\n filename="a.html"\r\n\r\n<style>*{}</style>',
      '--b--',
    ],
    { text: 'seebelow', files: ['a.html'], contents: ['<style>*{}</style>'] },
  ],
  [
    'words that are cut in the middle of a letter',
    [
      `Subject: =?gb2312?B?${base64(cut.slice(0, 5))}?=`,
      ` =?GB2312?Q?${cut.slice(5).replace(/./g, (byte) => `=${byte.charCodeAt(0).toString(16)}`)}?=\r\n`,
    ],
    { title },
  ],
  [
    'UTF-8 with a damaged letter, and under a wrong name',
    [
      utf8(`Subject: ${title}`),
      'Content-Type: multipart/mixed; boundary=b\r\n',
      `--b\r\n\r\n${utf8('您的订单').slice(0, -1)}`,
      `--b\r\nContent-Type: text/plain; charset=gb2312\r\n\r\n${utf8('已经发货')}`,
      `--b\r\nContent-Type: text/plain; charset=iso-8859-1\r\n\r\n${utf8('für')}`,
      '--b--',
    ],
    { title, text: '您的订\ufffd已经发货f&uuml;r' },
  ],
  [
    'a text whose HTML part shows nothing',
    [
      'Content-Type: multipart/alternative; boundary=b\r\n',
      '--b\r\nContent-Type: text/plain\r\n\r\nhello',
      '--b\r\nContent-Type: text/html\r\n\r\n<html><style>p { margin: 0 }</style><body><p>&nbsp;</p></body></html>',
      '--b--',
    ],
    { text: 'hello' },
  ],
  [
    'a picture whose address is escaped',
    [
      'Content-Type: multipart/related; boundary=b\r\n',
      '--b\r\nContent-Type: text/html\r\n\r\n<img src="cid:logo%40firma.test">',
      '--b\r\nContent-Type: image/png\r\nContent-ID: <logo@firma.test>\r\n\r\nx',
      '--b--',
    ],
    { files: [] },
  ],
  [
    'other languages',
    [
      'Subject: Gr\xfc\xdfe',
      'Content-Type: multipart/mixed; boundary=b\r\n',
      '--b\r\nContent-Type: text/plain; charset=iso-8859-1\r\n\r\n\xe4',
      '--b\r\nContent-Type: text/plain; charset=iso-2022-kr\r\n\r\n\x1b$)C\x0e>H3g\x0f!',
      '--b\r\nContent-Type: text/plain; charset=big5\r\n\r\n\xa7\x41\xa6\x6e',
      '--b--',
    ],
    { title: 'Grüße', text: '&auml;안녕!你好' },
  ],
])('reads %s', async (_, lines, expected) => {
  // Only the fields that a case names are compared, but a list among them must match in full: an
  // empty files means that no attachment is left.
  expect(await read(...lines)).toMatchObject(expected)
})

it.each([
  ['iso-8859-1', 'Gew\xe4chsh\xe4user', 'Gewächshäuser'],
  ['x-big5', '\xaa\xe1\xa5c\xb3\xf8\xbb\xf9\xb3\xe6', '花卉報價單'],
  ['big5-eten', '\xaa\xe1\xa5c\xb3\xf8\xbb\xf9\xb3\xe6', '花卉報價單'],
  ['euc-kr', '\xb0\xdf\xc0\xfb\xbc\xad', '견적서'],
  ['shift_jis', '\x8c\xa9\x90\xcf\x8f\x91', '見積書'],
  ['iso-2022-jp', '\x1b$B8+@Q=q\x1b(B', '見積書'],
  // The bytes of this name could be UTF-8 as well.
  ['gb2312', gb('岑红华'), '岑红华'],
])('reads raw letters as a folded line declares them: %s', async (charset, bytes, text) => {
  // The charset stands only in the heads of the inner parts, on a folded line. The raw subject and
  // sender above have to be read by it, too.
  const type = `Content-Type: text/plain;\r\n\tcharset="${charset}"`
  const mail = await read(
    `Subject: ${bytes}\r\nFrom: "${bytes}" <a@kunde.test>`,
    'Content-Type: multipart/mixed;\r\n\tboundary=b\r\n',
    `--b\r\n${type}\r\n\r\n${bytes}`,
    `--b\r\n${type}\r\nContent-Disposition: attachment;\r\n\tfilename="${bytes}"\r\n\r\nx`,
    '--b--',
  )
  // Only the content is HTML, where ä stays a named reference; title, sender and file name hold
  // the letter itself.
  const shown = text.replaceAll('ä', '&auml;')
  expect(mail).toMatchObject({ title: text, senderName: text, text: shown, files: [text] })
})
