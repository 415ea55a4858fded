/**
 * Loads that are worth making once. Who asks while one runs shares it, who asks after a success gets that, and after a
 * failure the next one to ask tries again.
 */
export class OnceLoads<T> {
  private readonly loads = new Map<string, Promise<T>>();

  constructor(private readonly isSuccess: (result: T) => boolean) {}

  run(key: string, load: () => Promise<T>): Promise<T> {
    const known = this.loads.get(key);
    if (known) return known;
    const running = load();
    this.loads.set(key, running);
    const forget = () => this.loads.delete(key);
    running.then((result) => this.isSuccess(result) || forget(), forget);
    return running;
  }
}
