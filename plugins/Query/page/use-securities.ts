import { securityLoads } from '@ob/renderer';
import { useEffect } from 'react';

/** Has their codes to choose from where the login leaves them out. Whoever can't have them still asks about all. */
export function useSecurities(kind: keyof typeof securityLoads | undefined): void {
  useEffect(() => {
    if (kind) void securityLoads[kind]();
  }, [kind]);
}
