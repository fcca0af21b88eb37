/** A start that cannot go on, said to the operator in one line. */
export class StartFailure extends Error {}
