# The one library that the build needs and Wine lacks: fills memory with random bytes. `scripts/test-windows.mjs` makes it.
.text

# int ProcessPrng(unsigned char *bytes, size_t length)
.globl ProcessPrng
ProcessPrng:
  test %rdx, %rdx
  je 2f
1:
  rdrand %rax
  jnc 1b
  movb %al, (%rcx)
  inc %rcx
  dec %rdx
  jne 1b
2:
  mov $1, %eax
  ret

.globl DllMainCRTStartup
DllMainCRTStartup:
  mov $1, %eax
  ret
