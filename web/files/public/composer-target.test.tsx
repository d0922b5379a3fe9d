/*
 * Renders a reader in an outer provider and small composers in an inner one, then changes the list
 * of composers and compares the names their add functions recorded.
 */
import { render } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { ComposerTargetProvider, useComposerTarget, useTargetComposer } from './composer-target.tsx';

test('files go to the composer that came last, for as long as it is there', () => {
  const add = vi.fn<(name: string) => void>();
  const Composer = ({ name }: { name: string }) => {
    useComposerTarget(
      () => add(name),
      () => {},
    );
    return null;
  };
  // Viewer puts the hook's result here on each render, so the test can call it outside of React.
  let target: ReturnType<typeof useTargetComposer> = () => null;
  const Viewer = () => {
    target = useTargetComposer();
    return null;
  };
  // The names are keys: going from both composers to 'discussion' alone unmounts 'reply' and keeps
  // the other mounted. No names at all unmounts both.
  const page = (...names: string[]) => (
    <ComposerTargetProvider>
      <Viewer />
      <ComposerTargetProvider>
        {names.map((name) => (
          <Composer key={name} name={name} />
        ))}
      </ComposerTargetProvider>
    </ComposerTargetProvider>
  );
  const { rerender } = render(page('reply', 'discussion'));
  target()?.add([]);
  rerender(page('discussion'));
  target()?.add([]);
  expect(add.mock.calls).toEqual([['discussion'], ['discussion']]);
  rerender(page());
  expect(target()).toBeNull();
});
