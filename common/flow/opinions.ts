/** Whoever decides without a word of their own leaves the name of what they did. */
export const ownOpinions = ['同意', '驳回', '退回']
