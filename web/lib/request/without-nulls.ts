/** A reply without its nulls, which some servers send for whatever is absent: then defaults hold for both. */
export function withoutNulls<Reply>(reply: Reply): Reply {
  if (Array.isArray(reply)) return reply.map(withoutNulls) as Reply
  if (typeof reply !== 'object' || reply === null) return reply
  const present = Object.entries(reply).filter(([, value]) => value !== null)
  return Object.fromEntries(present.map(([name, value]) => [name, withoutNulls(value)])) as Reply
}
