/**
 * For what leads somewhere once the server has answered, such as to a new channel: called with the press, it answers what
 * tells later whether the person is still on the same page. Whoever went elsewhere meanwhile stays there.
 */
export function notePlace(): () => boolean {
  const { pathname } = location;
  return () => location.pathname === pathname;
}
