/*
 * Opens the record behind a task or notice and brings the lists up to date afterwards. A record
 * with a form is shown in one dialog with a fixed id, any other on the server's own page, for
 * which the browser leaves the inbox. The reloads keep the ticks, since only one record was dealt
 * with.
 */
import type { RecordPlace } from '@common/wire/inbox'
import { uuid } from '@/lib/format/keys'
import { server } from '@/lib/server'
import type { HostFeature } from '@/components/host'
import type { HostDialogs } from '@/components/host/dialogs'
import type { Lists } from '@/components/host/lists'
import type { WorkLists } from './lists'
import { voucherAddress } from './work'

/** The records of tasks, each in its form. That calls `loadListData` after an approval, and `closeDialog` at its end. */
export interface Records extends Pick<HostDialogs, 'closeDialog'>, Pick<Lists, 'loadListData'> {
  openVoucher(row: RecordPlace, isTask?: boolean): void
}

const dialog = 'form_very'

export const records: HostFeature<Records, WorkLists> = (host) => {
  // Taken from the host here because the method of the same name below calls it.
  const { closeDialog } = host

  return {
    openVoucher(row, isTask = false) {
      const { cformid, cnodeid, cvoucherid, keyid } = row
      const isNotice = host.sptype === 'tz'
      if (!cformid) {
        const { agentid } = host.options.query
        // A notice is never opened as a task, whatever the caller says.
        const address = voucherAddress(row, { ...server(), agentid, isTask: isTask && !isNotice })
        if (address) location.assign(address)
        return
      }
      // With a node the form gets the task, otherwise only the record's key.
      const task = cnodeid ? { key: cvoucherid, node: cnodeid, type: host.spflag } : { key: keyid }
      host.showDialog({
        id: dialog,
        name: cformid,
        title: '单据查看',
        fullscreen: true,
        reload: true,
        formpara: { ...task, formkey: uuid() },
        // Reading a notice may have been all there was to do.
        beforeClose: () => void (isNotice && host.loadVeryData(true)),
      })
    },

    closeDialog() {
      closeDialog(dialog)
      void host.loadVeryData(true)
    },

    loadListData() {
      void host.loadVeryData(true)
    },
  }
}
