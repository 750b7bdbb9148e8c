export * from './cloud-clip.ts'
export * from './cloud-limits.ts'
export * from './cloud-clip-api.ts'
export * from './settled-copy.ts'
