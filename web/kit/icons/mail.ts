/** Icons of the mail client, apart from those that every page loads. */
import forward from 'lucide-static/icons/forward.svg?raw'
import imageOff from 'lucide-static/icons/image-off.svg?raw'
import inbox from 'lucide-static/icons/inbox.svg?raw'
import mailOpen from 'lucide-static/icons/mail-open.svg?raw'
import paperclip from 'lucide-static/icons/paperclip.svg?raw'
import reply from 'lucide-static/icons/reply.svg?raw'
import signature from 'lucide-static/icons/signature.svg?raw'
import trash from 'lucide-static/icons/trash-2.svg?raw'
import { drawn } from './index'

/**
 * `closer` is not exported by the index, so these icons are drawn in the full 24 units, with the
 * same lines as the plain ones there.
 */
export const Attachment = drawn(paperclip)
export const Forward = drawn(forward)
export const Inbox = drawn(inbox)
export const MailOpen = drawn(mailOpen)
export const PictureOff = drawn(imageOff)
export const Reply = drawn(reply)
export const Signature = drawn(signature)
/**
 * The shape is `trash-2`, the one that `sets.ts` names for deleting too.
 */
export const Trash = drawn(trash)
