/** Hong Kong's prices move in larger steps the higher they are: up to each price by so much. */
export const hongKongSteps: readonly (readonly [until: number, step: number])[] = [
  ...([
    [0.25, 0.001],
    [0.5, 0.005],
    [10, 0.01],
    [20, 0.02],
    [100, 0.05],
    [200, 0.1],
  ] as const),
  ...([
    [500, 0.2],
    [1000, 0.5],
    [2000, 1],
    [5000, 2],
    [9995, 5],
  ] as const),
];

export const hongKongStep = (price: number): number => hongKongSteps.find(([until]) => price <= until)?.[1] ?? 5;
