/*
 * Builds the options of a Quill editor anew at each call, with just the placeholder varying.
 * `resize` is no module of Quill's own, so it must be registered before an editor takes them.
 */
import type { QuillOptions } from 'quill'

/** How formatted texts are written, in records as in comments. */
export function editorOption(placeholder = ''): QuillOptions {
  return {
    theme: 'snow',
    placeholder,
    modules: {
      toolbar: [
        [{ size: ['small', false, 'large'] }],
        ['bold', 'italic'],
        [{ header: 1 }, { header: 2 }],
        [{ list: 'ordered' }, { list: 'bullet' }],
        ['link', 'image'],
        [{ color: [] }, { background: [] }],
        [{ align: [] }],
      ],
      history: { delay: 1000, maxStack: 50, userOnly: false },
      resize: { showSize: true },
    },
  }
}
