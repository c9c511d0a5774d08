#pragma once

#include <signal.h>
#include <sys/resource.h>

namespace kit {

// While it lives, this program can't write a file of more than so many bytes, as if the disk were full.
class FullDisk {
 public:
  explicit FullDisk(rlim_t room = 0) {
    signal(SIGXFSZ, SIG_IGN);
    getrlimit(RLIMIT_FSIZE, &m_usual);
    const rlimit full{room, m_usual.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
  }
  ~FullDisk() { setrlimit(RLIMIT_FSIZE, &m_usual); }
  FullDisk(const FullDisk&) = delete;
  FullDisk& operator=(const FullDisk&) = delete;

 private:
  rlimit m_usual;
};

}  // namespace kit
