import { useEffect, useState } from 'react';

/** A value once it has not changed for a while, such as the words of a search. The second answer takes it at once. */
export function useSettled<Value>(value: Value, ms: number): [settled: Value, settle: () => void] {
  const [settled, setSettled] = useState(value);
  useEffect(() => {
    const timer = setTimeout(() => setSettled(value), ms);
    return () => clearTimeout(timer);
  }, [value, ms]);
  return [settled, () => setSettled(value)];
}
