/*
 * Runs HTTP transfers over a libcurl easy handle and decides whether a usable answer came. init()
 * makes the handle and gives it its URL, protocols and time limits; the setters adjust it before
 * perform() runs it on a second thread and waits. On that thread the callbacks collect the body,
 * the file name and the state of the head. Once it has ended in time, perform() reads status and
 * timings from the handle and judges them. Unless the handle is kept, perform() then frees it, and
 * another transfer needs init() first.
 */
#define CURL_DISABLE_DEPRECATION  // the progress function with doubles, and the speed as one

#include "QK/Curl/QKCurl.h"

#include <curl/curl.h>

#include <chrono>
#include <csignal>
#include <future>
#include <mutex>
#include <string_view>

#include "QK/Debug/QKLog.h"

namespace {

constexpr int defaultTimeoutSeconds = 25;
constexpr int redirectedConnectSeconds = 60;
constexpr const char* allowedProtocols = "http,https";  // URLs come from servers, and libcurl would open files, too

// A 204, a 302 that was not followed and a 500 all count as failures.
bool isAnswer(long httpCode) { return httpCode == 200 || (httpCode >= 400 && httpCode <= 499); }

}  // namespace

// Without a question mark find() gives npos, and substr() then takes the whole URL.
std::string urlForLog(const std::string& url) { return url.substr(0, url.find('?')); }

Curl::~Curl() { cleanupHandle(); }

void Curl::globalInit() {
    static std::once_flag once;
    std::call_once(once, [] {
        // Told to leave signals alone, libcurl no longer shields us from a peer that closes its end.
        std::signal(SIGPIPE, SIG_IGN);
        curl_global_init(CURL_GLOBAL_SSL);
    });
}

void Curl::init(const std::string& url) {
    globalInit();
    // A second init() drops the old handle and its headers; requestDetails, fileName and
    // keepHandle stay as they were.
    cleanupHandle();
    handle = curl_easy_init();
    isInited = true;
    httpCode = 0;
    initWith(url);
}

void Curl::initWith(const std::string& url) {
    if (!handle) return;
    setUrl(url);
    // Transfers run on worker threads, where libcurl must not use signals for its timeouts.
    curl_easy_setopt(handle, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(handle, CURLOPT_DNS_USE_GLOBAL_CACHE, 0L);
    curl_easy_setopt(handle, CURLOPT_PROTOCOLS_STR, allowedProtocols);
    // libcurl keeps a separate list for redirects, so the one above does not limit where a server
    // may send us.
    curl_easy_setopt(handle, CURLOPT_REDIR_PROTOCOLS_STR, allowedProtocols);
    setMaxConnectTime(defaultTimeoutSeconds);
    setMaxRequestTime(defaultTimeoutSeconds);
}

void Curl::setUrl(const std::string& newUrl) {
    // Kept even without a handle, so that the log and getUrl() can still name it.
    url = newUrl;
    if (handle) curl_easy_setopt(handle, CURLOPT_URL, url.c_str());
}

void Curl::setMaxConnectTime(int seconds) {
    if (!handle) return;
    curl_easy_setopt(handle, CURLOPT_CONNECTTIMEOUT, long{seconds});
    maxConnectTime = seconds;
}

void Curl::setMaxRequestTime(int seconds) {
    if (!handle) return;
    curl_easy_setopt(handle, CURLOPT_TIMEOUT, long{seconds});
    maxRequestTime = seconds;
}

void Curl::setHeader(const std::string& line) {
    if (!handle) return;
    // On failure libcurl returns null and leaves the old list intact; assigning that null would
    // lose the list.
    if (curl_slist* longer = curl_slist_append(headers, line.c_str())) headers = longer;
    curl_easy_setopt(handle, CURLOPT_HTTPHEADER, headers);
}

void Curl::setAcceptEncoding(const std::string& encodings) {
    if (handle) curl_easy_setopt(handle, CURLOPT_ACCEPT_ENCODING, encodings.c_str());
}

void Curl::setPostRequestData(const void* bytes, unsigned length) {
    if (!handle) return;
    curl_easy_setopt(handle, CURLOPT_POST, 1L);
    curl_easy_setopt(handle, CURLOPT_POSTFIELDS, bytes ? bytes : "");  // given none, libcurl reads the standard input
    // With the length given, zero bytes in the data do not end the body.
    curl_easy_setopt(handle, CURLOPT_POSTFIELDSIZE, static_cast<long>(length));
}

void Curl::setFollowLocation() {
    if (!handle) return;
    curl_easy_setopt(handle, CURLOPT_FOLLOWLOCATION, 1L);
    // Replaces an earlier setMaxConnectTime(), so a limit of one's own must be set after this
    // call. With the default request time the watchdog now waits 60 + 25 + 5 = 90 seconds.
    setMaxConnectTime(redirectedConnectSeconds);
}

void Curl::setProgressFunction(ProgressFunction function, void* data) {
    if (!handle) return;
    curl_easy_setopt(handle, CURLOPT_NOPROGRESS, function ? 0L : 1L);
    if (!function) return;
    curl_easy_setopt(handle, CURLOPT_PROGRESSFUNCTION, function);
    curl_easy_setopt(handle, CURLOPT_PROGRESSDATA, data);
}

bool Curl::perform(std::string& answer) {
    if (!handle) {
        if (printLogs) QKLog::logError(__FILE__, __func__, __LINE__, "Curl easy init failed!");
        return false;
    }
    curl_easy_setopt(handle, CURLOPT_WRITEFUNCTION, write_data);
    curl_easy_setopt(handle, CURLOPT_WRITEDATA, &answer);
    curl_easy_setopt(handle, CURLOPT_HEADERFUNCTION, header_callback);
    curl_easy_setopt(handle, CURLOPT_HEADERDATA, this);
    headComplete = false;
    // libcurl writes here only when it has something to say; the text of an earlier transfer would
    // otherwise be reported again.
    errorBuffer[0] = '\0';
    curl_easy_setopt(handle, CURLOPT_ERRORBUFFER, errorBuffer);
    if (printLogs) QK_LOG("NET", "Request url: " << urlForLog(url));

    std::future<CURLcode> transfer;
    try {
        transfer = std::async(std::launch::async, curl_easy_perform, handle);
    } catch (const std::system_error& noThread) {
        // The future stays invalid, so the code below skips the waiting and only tidies up.
        logFailure(noThread.what());
    }

    bool success = false;
    if (transfer.valid()) {
        // With the defaults this is 25 + 25 + 5 = 55 seconds. libcurl's request limit already
        // includes connecting, so it should end the transfer well before that.
        if (transfer.wait_for(std::chrono::seconds(getWatchdogSeconds())) == std::future_status::ready) {
            // Must come before the verdict, which needs the httpCode read here, and before
            // cleanupHandle(), which takes the details away with the handle.
            readTransferDetails();
            // To libcurl, an answer that is cut off between its status and its length is a good one without a body.
            success = transfer.get() == CURLE_OK && headComplete && isAnswer(httpCode);
            if (!success) logFailure(errorBuffer);
        } else {
            requestDetails["DETAILS"] = "Curl perform seems freezed!";
            // The error buffer is not passed on, as the transfer may still be writing to it. The
            // result stays false even if the transfer ends well later, and httpCode keeps its
            // earlier value.
            logFailure("");
            transfer.wait();  // until it ends, the handle, the answer and the error buffer are the transfer's
        }
    }

    // A kept handle must not go on pointing to the caller's string, which may be gone before the
    // next transfer.
    curl_easy_setopt(handle, CURLOPT_WRITEDATA, static_cast<void*>(nullptr));
    if (!keepHandle) cleanupHandle();
    return success;
}

void Curl::cleanupHandle() {
    // The handle goes first, because it refers to the header list without owning a copy. Both
    // pointers end up null, so the destructor may call this again.
    if (handle) curl_easy_cleanup(handle);
    curl_slist_free_all(headers);
    handle = nullptr;
    headers = nullptr;
}

// No exception may leave these two: libcurl's frames lie above them. Taking fewer bytes than given fails the transfer.
size_t Curl::write_data(char* bytes, size_t size, size_t count, void* answer) {
    std::string& body = *static_cast<std::string*>(answer);
    const size_t length = size * count;
    // Text that was in the answer before the transfer counts towards the limit, too.
    if (body.size() + length > maxAnswerSize) return 0;
    try {
        body.append(bytes, length);
    } catch (const std::exception&) {
        return 0;
    }
    return length;
}

size_t Curl::header_callback(char* bytes, size_t size, size_t count, void* self) {
    Curl& curl = *static_cast<Curl*>(self);
    const std::string_view line(bytes, size * count);
    if (line.substr(0, 5) == "HTTP/") curl.headComplete = false;  // another head follows a redirect, or a status of 100
    if (line == "\r\n" || line == "\n") curl.headComplete = true;

    constexpr std::string_view nameKey = "filename=";
    const size_t key = line.find(nameKey);
    if (key == line.npos || line.find("Content-Disposition:") == line.npos) return line.size();

    // Whatever follows the key up to the line break is taken, quotes and further parameters
    // included.
    const std::string_view name = line.substr(key + nameKey.size());
    try {
        curl.fileName = name.substr(0, name.find_first_of("\r\n"));
    } catch (const std::exception&) {
        return 0;
    }
    return line.size();
}

// Call it only when the transfer has ended, since libcurl allows no other use of a handle while it
// runs.
void Curl::readTransferDetails() {
    const auto noteText = [this](const char* key, CURLINFO what) {
        const char* text = nullptr;
        // When libcurl has no text to give, the key keeps what an earlier transfer left there.
        if (curl_easy_getinfo(handle, what, &text) == CURLE_OK && text) requestDetails[key] = text;
    };
    const auto noteNumber = [this](const char* key, CURLINFO what, double factor) {
        double number = 0;
        // libcurl gives times in seconds: 0.25 with the factor 1000 is noted as 250.
        if (curl_easy_getinfo(handle, what, &number) == CURLE_OK) requestDetails[key] = Amf(number * factor).toStr();
    };
    // Without any response the code is 0, which isAnswer() turns down.
    curl_easy_getinfo(handle, CURLINFO_RESPONSE_CODE, &httpCode);
    noteText("CURLINFO_EFFECTIVE_URL", CURLINFO_EFFECTIVE_URL);
    requestDetails["CURLINFO_RESPONSE_CODE"] = std::to_string(httpCode);
    noteNumber("CURLINFO_NAMELOOKUP_TIME", CURLINFO_NAMELOOKUP_TIME, 1000);  // milliseconds
    noteNumber("CURLINFO_CONNECT_TIME", CURLINFO_CONNECT_TIME, 1000);
    noteNumber("CURLINFO_TOTAL_TIME", CURLINFO_TOTAL_TIME, 1000);
    noteNumber("CURLINFO_SPEED_DOWNLOAD", CURLINFO_SPEED_DOWNLOAD, 1);  // bytes a second
    noteText("CURLINFO_PRIMARY_IP", CURLINFO_PRIMARY_IP);
    noteText("CURLINFO_LOCAL_IP", CURLINFO_LOCAL_IP);
    requestDetails["errbuf"] = errorBuffer;
}

void Curl::logFailure(const char* description) const {
    if (!printLogs) return;
    const curl_version_info_data* library = curl_version_info(CURLVERSION_NOW);
    QK_LOG("UNKNOWN", (library->features & CURL_VERSION_IPV6 ? "ipv6 is SUPPORTED" : "ipv6 is NOT SUPPORTED"));
    // Names perform() because each call comes from there; __func__ would give this helper instead.
    QKLog::logError(__FILE__, "perform", __LINE__,
                    "Error http code " + std::to_string(httpCode) + " error description '" + description + "'" +
                        " url: " + urlForLog(url) + " curl version: " + library->version);
}
