/*
 * The form's picture control, with its box placed by placeOf.
 */
import { defineControl } from '../../control'
import { image } from '.'
import { placeOf } from './place'

export const partImage = defineControl({ ...image, box: placeOf })
