/** Answers a module, or false when the name is not its own. */
export type ModuleResolver = (name: string, base: (name: string) => unknown) => unknown;

/** Packages that scripts ask for by name while they run. Scripts that are modules themselves import them instead. */
export class ModuleLoader {
  private readonly resolvers: ModuleResolver[] = [];

  /** `own` is what the page had before, if anything. */
  constructor(private readonly own?: (name: string) => unknown) {}

  addModuleResolver(resolver: ModuleResolver): void {
    this.resolvers.push(resolver);
  }

  readonly load = (name: string): unknown => {
    for (const resolve of this.resolvers) {
      const module = resolve(name, this.base);
      if (module !== false) return module;
    }
    return this.base(name);
  };

  private readonly base = (name: string): unknown => {
    if (this.own) return this.own(name);
    throw new Error(`Module ${name} not found`);
  };
}

/** Serves the shared packages. Others of their scope are looked for without the path behind their name. */
export function packageResolver(packages: Readonly<Record<string, unknown>>): ModuleResolver {
  return (name, base) => {
    if (!name.startsWith('@ob/')) return false;
    const shared = Object.keys(packages).find((known) => name.startsWith(known));
    return shared ? packages[shared] : base(name.split('/').slice(0, 2).join('/'));
  };
}
