#pragma once

#include <functional>
#include <memory>

#include "foundation/conversions.h"

namespace vald::engine {

// Reads and writes whole files, between Init and Deinit. A failure returns false and is logged; an empty name, or
// reading a file that isn't there, returns false without a log line.
class FileUtils {
 public:
  static constexpr std::string_view MOUNT_NAME = "save";

  template <class T>
  using FileOpCallback = std::function<void(bool success, T data)>;
  using WriteFileHandler = std::function<void(bool success)>;

  // The storage behind FileUtils. Its reads and writes may throw.
  class IProvider {
   public:
    virtual ~IProvider() = default;
    virtual void Init(std::string_view mountName) = 0;
    virtual void Deinit() = 0;
    virtual bool Exists(const std::string& filePath) = 0;
    virtual bool ReadFile(const std::string& fileName, std::string& text) = 0;
    virtual bool ReadFile(const std::string& fileName, Bytes& bytes) = 0;
    virtual void ReadFileAsync(const std::string& fileName, FileOpCallback<std::string> handler) = 0;
    virtual void ReadFileAsync(const std::string& fileName, FileOpCallback<Bytes> handler) = 0;
    virtual bool WriteFile(const std::string& fileName, std::string_view text) = 0;
    virtual bool WriteFile(const std::string& fileName, ByteView bytes) = 0;
    virtual void WriteFileAsync(const std::string& fileName, std::string_view text, WriteFileHandler handler) = 0;
    virtual void WriteFileAsync(const std::string& fileName, ByteView bytes, WriteFileHandler handler) = 0;
  };
  class DefaultProvider;

  static void Init();  // with a DefaultProvider
  static void Init(std::unique_ptr<IProvider> provider);
  static void Deinit();

  static std::string persistentDataFolder();                     // with "/" at its end
  static std::string documentFolder();                           // the folder of the content, also with "/" at its end
  static std::string MakeDataFolderPath(std::string_view path);  // an absolute path stays as it is

  static bool Exists(const std::string& filePath);
  static bool ReadFile(const std::string& fileName, std::string& text);
  static bool ReadFile(const std::string& fileName, Bytes& bytes);
  static std::string ReadTextFile(const std::string& fileName);  // empty when it fails
  static bool WriteFile(const std::string& fileName, std::string_view text);
  static bool WriteFile(const std::string& fileName, ByteView bytes);

  // These do nothing without a handler.
  static void ReadFileAsync(const std::string& fileName, FileOpCallback<std::string> handler);
  static void ReadFileAsync(const std::string& fileName, FileOpCallback<Bytes> handler);
  static void WriteFileAsync(const std::string& fileName, std::string_view text, WriteFileHandler handler);
  static void WriteFileAsync(const std::string& fileName, ByteView bytes, WriteFileHandler handler);
};

// The ordinary file system. A write never loses the old content (rt::WriteFile). Texts are written as UTF-8, and read
// as what their byte order mark says. It has no asynchronous forms: they fail at once.
class FileUtils::DefaultProvider : public FileUtils::IProvider {
 public:
  void Init(std::string_view) override {}
  void Deinit() override {}
  bool Exists(const std::string& filePath) override;
  bool ReadFile(const std::string& fileName, std::string& text) override;
  bool ReadFile(const std::string& fileName, Bytes& bytes) override;
  void ReadFileAsync(const std::string&, FileOpCallback<std::string> handler) override { handler(false, {}); }
  void ReadFileAsync(const std::string&, FileOpCallback<Bytes> handler) override { handler(false, {}); }
  bool WriteFile(const std::string& fileName, std::string_view text) override;
  bool WriteFile(const std::string& fileName, ByteView bytes) override;
  void WriteFileAsync(const std::string&, std::string_view, WriteFileHandler handler) override { handler(false); }
  void WriteFileAsync(const std::string&, ByteView, WriteFileHandler handler) override { handler(false); }
};

class NativeFileBrowser {
 public:
  static void Open(std::string_view path);  // not implemented: only says so in the log
};

}  // namespace vald::engine
