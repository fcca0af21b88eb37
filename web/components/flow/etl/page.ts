/*
 * Puts together the type of the page that the features of this folder share, so that each can call
 * members that another one adds.
 */
import type { ProcessPage } from '../process/page'
import type { Connections } from './connections'
import type { FieldDialogs } from './fields/members'
import type { FieldFormula } from './formula'
import type { HeaderDialog } from './header'
import type { NodeDraft } from './node-draft'
import type { Trial } from './trial'
import type { Wash } from './wash/members'

/** The page of data-processing processes. */
export type EtlPage = ProcessPage & EtlMembers

/**
 * An interface rather than an intersection: two features that declare the same member with
 * incompatible types don't compile.
 */
interface EtlMembers extends Connections, HeaderDialog, Trial, NodeDraft, FieldDialogs, FieldFormula, Wash {}
