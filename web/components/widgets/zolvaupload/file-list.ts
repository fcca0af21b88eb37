import { computed, ref, type Ref, type WritableComputedRef } from 'vue'
import { knownOf } from '@/lib/identity'
import type { FileEntry } from './entries'
import type { Upload } from './upload'

/** Files and the key under which they are stored. */
interface Stored {
  key: string
  files: FileEntry[]
}

const nothing = (): Stored => ({ key: '', files: [] })

/** By the record's host or the line, and then by the code of the class. */
const classesOf = knownOf(() => new Map<string, Ref<Stored>>())

function storedOfClass(owner: object, classCode: string): Ref<Stored> {
  const known = classesOf(owner)
  const stored = known.get(classCode) ?? ref(nothing())
  known.set(classCode, stored)
  return stored
}

/**
 * The files that a control shows. All controls of a class have one list, whichever of them loads, adds or removes files.
 * It is empty as soon as the control's value is another key.
 */
export function fileListOf(self: () => Upload): WritableComputedRef<FileEntry[]> {
  const own = ref(nothing())
  const stored = computed(() => {
    const { isOfRecord, classCode, row, form } = self()
    return isOfRecord && classCode !== undefined ? storedOfClass(row ?? form, classCode) : own
  })
  return computed({
    get() {
      const { key, files } = stored.value.value
      return key === self().value ? files : []
    },
    set(files) {
      stored.value.value = { key: self().value, files }
    },
  })
}
