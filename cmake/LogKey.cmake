# Only who holds the private key can read the log files of a build. That of the key delivered here was never kept: to
# read logs, make a pair of your own and name its public half:
#   openssl genpkey -algorithm RSA -pkeyopt rsa_keygen_bits:2048 -out private.pem
#   openssl pkey -in private.pem -pubout -out public.pem
#   cmake --preset release -DGRAVETIDE_LOG_KEY="$PWD/public.pem"
set(GRAVETIDE_LOG_KEY ${CMAKE_SOURCE_DIR}/Classes/QK/Debug/log_key.pem CACHE FILEPATH
    "Public key (RSA of 2048 bits, PEM) that log files are enciphered for")

set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${GRAVETIDE_LOG_KEY})
file(READ ${GRAVETIDE_LOG_KEY} log_key)
string(STRIP "${log_key}" log_key)
if(NOT log_key MATCHES "^-----BEGIN PUBLIC KEY-----")
    message(FATAL_ERROR "GRAVETIDE_LOG_KEY is no public key: ${GRAVETIDE_LOG_KEY}")
endif()
file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/generated/LogPublicKey.h
    CONTENT "constexpr const char* builtInPublicKey = R\"(@log_key@)\";\n" @ONLY)
