/** The drawing kit brings types of its own, but not where its package says. */
declare module '@kjgl77/datav-vue3' {
  import type { Component } from 'vue'

  // The type import stays inside the module block: at the top level it would turn this ambient
  // declaration into an augmentation of a module whose types aren't found. Component names no
  // props, so the type check lets wrong ones pass, while an import of a name that isn't listed
  // here fails it.
  export const BorderBox1: Component
  export const BorderBox2: Component
  export const BorderBox3: Component
  export const BorderBox4: Component
  export const BorderBox5: Component
  export const BorderBox6: Component
  export const BorderBox7: Component
  export const BorderBox8: Component
  export const BorderBox9: Component
  export const BorderBox10: Component
  export const BorderBox11: Component
  export const BorderBox12: Component
  export const BorderBox13: Component
  export const Decoration1: Component
  export const Decoration2: Component
  export const Decoration3: Component
  export const Decoration4: Component
  export const Decoration5: Component
  export const Decoration6: Component
  export const Decoration7: Component
  export const Decoration8: Component
  export const Decoration9: Component
  export const Decoration10: Component
  export const Decoration11: Component
  export const Decoration12: Component
}
