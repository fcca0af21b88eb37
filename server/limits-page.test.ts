/*
 * Compares docs/limits.md with the constants that the modules export, so that changing a limit
 * fails here until the page says the same. The page is read once as plain text. One test searches
 * it for the sizes a proxy has to let through, the other takes the rows of its tables and compares
 * them with `limits`, whose texts the small formatters below put together. Wording counts as much
 * as numbers: a label or unit changed in one place must be changed in the other.
 */
import { readFileSync } from 'node:fs'
import { expect, it } from 'vitest'
import { largest as largestGraph } from '../common/flow/graph'
import { longestName, longestText } from '../common/input-limits'
import { mostDigits } from '../common/read-number'
import { mostPrintedRows } from '../common/wire/print'
import { lockMinutes, mostFailures, mostFailuresOfName } from './accounts/password-check'
import { recordLimit } from './company/model'
import { mostComparisons } from './company/where'
import { longestAddress } from './core/call'
import { longestRemark } from './core/operation'
import { defaultLimits } from './core/query-pool'
import { megabyte, reserve as reserveOfEntries, storedDaily, writtenDaily } from './core/quota'
import { reconnectMinutes } from './core/sessions'
import { mostCharacters as mostCompared } from './documents/differences'
import { mostNodes as mostTried } from './etl/trial'
import { largestCount } from './files'
import { receivedDaily, reserve } from './files/store'
import { mostDecisions } from './flows'
import { largest as largestFlow } from './flows/check'
import { mostDeciding, mostTasks } from './flows/route'
import { actedDaily, mostWrittenMegabytes } from './flows/runs'
import { allHidden, mostHidden } from './forms'
import { mostControls } from './forms/designs'
import { allDrafts, largestDraft, quota as drafts } from './forms/drafts'
import { allSets, allSolutions, quota as solutions } from './forms/filters'
import { quota as layouts } from './forms/layouts'
import { largestFile as largestWorkbook } from './imports'
import { longestRow, mostColumns, mostImportedRows as mostImported } from './imports/limits'
import { mostColumns as mostAcross, mostLines as mostDown } from './lists/cross-table'
import { limits as queries, longestQuery } from './rights/designer-sql'
import { mostExportedRows as mostExported } from './lists/exports'
import * as printing from './lists/printing'
import { mostAnalysedRows as mostAnalysed } from './lists/report'
import { mostAccounts } from './mail/account-operations'
import { mostParts, mostSent } from './mail/composer'
import { sentDaily } from './mail/internal'
import { largestMail } from './mail/mail-server'
import { mostRecipients } from './mail/outside'
import { mostMegabytes as mostPlayed } from './mail/played-server'
import * as mails from './mail/quota'
import { largestFile as largestPdf } from './outside/documents'
import { longestWait } from './phone/attendance'
import { quota as comments } from './record-data/comments'
import { quota as subscriptions } from './record-data/reminders'
import { quota as tags } from './record-data/tags'
import { operations } from './operations'
import { shownLog } from './records/log'
import { mostRecordLines } from './records/store'

/**
 * The locale is fixed, so the result does not depend on the machine: 20000 becomes "20,000".
 */
const of = (number: number) => number.toLocaleString('en')
/**
 * Takes bytes, unlike `room`, which expects megabytes: 1024 * megabyte becomes "1,024 MB". A limit
 * that is no whole number of megabytes shows up to three decimals.
 */
const size = (bytes: number) => `${of(bytes / megabyte)} MB`
/**
 * For example, 500 and 20 become "500, together 20 MB".
 */
const room = ({ most, megabytes }: { most: number; megabytes: number }) =>
  `${of(most)}, together ${of(megabytes)} MB`
const graph = ({ nodes, links }: typeof largestGraph) => `${of(nodes)} nodes, ${of(links)} links`

/**
 * Each key is the first cell of a row on the page and each value the second, character for
 * character. Order and blank lines are free, as the comparison ignores them. Limits kept in
 * milliseconds are divided into the unit shown, so a wait of 259,200,000 becomes "3 days". The
 * size of a file is rounded down: 250 pieces of 10 MB are told as "2 GB".
 */
const limits = {
  'Lines of a record': of(mostRecordLines),
  'A name, number or code': `${of(longestName)} characters`,
  'Any other text': `${of(longestText)} characters`,
  'A number': `${mostDigits} digits before the point`,
  'A whole record, with the pictures in its fields': size(recordLimit),
  'What you save in a day, imports included': `${of(storedDaily.megabytes)} MB`,

  'The file': size(largestWorkbook),
  'Its rows': of(mostImported),
  'Its columns': of(mostColumns),
  'One row': `${of(longestRow)} characters`,

  'Time of a query': `${defaultLimits.mostTime / 1000} seconds`,
  'Comparisons in a filter': of(mostComparisons),
  'Rows of an export': of(mostExported),
  'Rows of a printed list': of(mostPrintedRows),
  'Records printed at once': `${of(printing.mostRecords)}, together ${of(printing.mostBodyRows)} lines`,
  'A printout': `${of(printing.mostCharacters)} characters`,
  'Pictures in it': size(printing.mostOfPictures),
  'Rows of an analysis': of(mostAnalysed),
  'Its result': `${of(mostAcross)} columns, ${of(mostDown)} lines`,
  'Saved filters of a list': room(solutions),
  'Saved filters of all lists': room(allSolutions),
  'Lists with frequent conditions': room(allSets),
  'Lists with a layout of your own': room(layouts),

  // Pieces have 10 MB.
  'A file': `${Math.floor(largestCount / 100)} GB`,
  'Uploads and exports of a day': room(receivedDaily),
  'A compared document': `${of(mostCompared)} characters`,
  'A PDF file of another server': size(largestPdf),
  'Room that files leave on the disk': size(reserve),
  'Room that entries leave on the disk': size(reserveOfEntries),

  'Your mails, with attachments': room({ most: mails.mostMails, megabytes: mails.mostMegabytes }),
  'Mail accounts': of(mostAccounts),
  'A mail that you send': `${mostSent} MB`,
  'A mail that is fetched': size(largestMail),
  'Attachments and pictures of a mail': of(mostParts),
  'Recipients outside the platform': of(mostRecipients),
  'Mails to colleagues in a day': room(sentDaily),
  'All mailboxes that the local server plays': `${of(mostPlayed)} MB`,

  'A draft': `${largestDraft} MB`,
  'Drafts of a form': room(drafts),
  'Drafts of all forms': room(allDrafts),
  'Your comments on a record': room(comments),
  'Tags of a record, of all people': room(tags),
  'Hidden fields of a form': of(mostHidden),
  'Hidden fields of all forms': room(allHidden),

  'Records decided at once': of(mostDecisions),
  'People who decide in one step': of(mostDeciding),
  'Tasks and copies of a record': of(mostTasks),
  'A remark': `${of(longestRemark)} characters`,
  'Remarks and notes of a record': `${mostWrittenMegabytes} MB`,
  'What you submit and decide in a day': room(actedDaily),
  'Log of a record or an approval': room(shownLog),

  'What you write in a day': room(writtenDaily),
  Subscriptions: room(subscriptions),

  'Wrong passwords in a row': `${mostFailures} from one address, ${mostFailuresOfName} from all, then ${lockMinutes} minutes of waiting`,
  'Going on by "Reconnect" (重新连接)': `${reconnectMinutes} minutes after the session has ended`,
  'A check-in without a connection': `${longestWait / 86_400_000} days`,

  'Controls of a form': of(mostControls),
  'An approval flow': graph(largestFlow),
  'Any other flow or map': graph(largestGraph),
  'A data process that is tried out': `${of(mostTried)} nodes`,
  'A query of your own': `${of(longestQuery)} characters`,
  'Rows of a query of your own': of(queries.mostRows),
  'One row of it': `${of(queries.mostRowSize)} characters`,
}

/**
 * The path is resolved from this module, not from the working directory. If the page is missing,
 * loading fails and neither test runs.
 */
const page = readFileSync(new URL('../docs/limits.md', import.meta.url), 'utf8')

it('names the largest request and address to whoever sets up a proxy', () => {
  // Operations that declare no `bodyLimit` count as 0, so the largest declared one decides.
  const largest = Math.max(...operations.map(({ declaration }) => declaration.bodyLimit ?? 0)) / megabyte
  const address = longestAddress / 1024
  // Both numbers go in without `of`, because the same digits must fit the nginx settings below,
  // where a comma between thousands would be invalid.
  expect(page).toContain(`requests of ${largest} MB and addresses of ${address} KB`)
  expect(page).toContain(`client_max_body_size ${largest}m;`)
  // nginx needs the whole request line to fit into one of these buffers, so the size of a single
  // one has to match the longest address, not that of all four together.
  expect(page).toContain(`large_client_header_buffers 4 ${address}k;`)
})

it('tells the limits as they are', () => {
  // Reads each line that starts as a table row with a letter, digit or underscore in its first
  // cell, which passes over the dashes under a heading. The lazy groups leave out the padding
  // before the next bar, and further columns are ignored: "| A file | 2 GB | each |" gives "A
  // file" and "2 GB".
  const rows = Array.from(page.matchAll(/^\| (\w[^|]*?) +\| ([^|]+?) +\|/gm), ([, what, most]) => [
    what,
    most,
  ])
  // Heading rows are recognised by "at most" in their second cell, so every table needs that
  // heading there. The comparison works both ways: a row without an entry fails, and so does an
  // entry without a row. First cells must differ across all tables, since of two alike only the
  // last is kept.
  expect(Object.fromEntries(rows.filter(([, most]) => most !== 'at most'))).toEqual(limits)
})
