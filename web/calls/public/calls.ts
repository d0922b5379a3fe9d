/** What acts on calls comes when the first one does: `void (await loadCalls()).start(conversationId)`. */
export async function loadCalls() {
  const { calls } = await import('../store/calls.ts');
  return calls;
}
